import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { afterEach, expect, test, vi } from 'vitest'
import { ProviderRegistry } from './model-routes.ts'
import { supportsBatch } from './provider.ts'
import { DEFAULT_ROUTING } from './routing.ts'

const agents = new CommandLineAgents()
vi.stubEnv('PATH', agents.path)
vi.stubEnv('DISPLAY', ':0')
// The stubs are set once, when the module loads, but undone after each test. A second test would
// have to set up its own.
afterEach(() => {
  vi.unstubAllEnvs()
  agents.remove()
})

test('each stage has the route that the settings name, and one adapter serves a route for good', async () => {
  // `sort` is not named here, so it keeps its default route, `codex-cli`.
  const routes = new ProviderRegistry({ routing: { learn: 'api', review: 'claude-cli' }, apiKey: '' })
  expect(routes.for('review').id).toBe('claude-cli')
  expect(routes.for('sort').id).toBe('codex-cli')
  // `toBe` compares identity: both lookups must give the same object, not an equal one.
  expect(routes.for('learn')).toBe(routes.get('api'))
  expect(Object.keys(routes.routing)).toEqual(Object.keys(DEFAULT_ROUTING))
  expect(routes.targets().filter((target) => supportsBatch(routes.get(target)))).toEqual(['api'])
  expect(await routes.report()).toEqual([
    {
      target: 'api',
      id: 'anthropic-api',
      kind: 'api',
      model: 'claude-haiku-4-5',
      available: false,
      reason: 'No ANTHROPIC_API_KEY is set. Add one to .env to use the API route.',
    },
    {
      target: 'codex-cli',
      id: 'codex-cli',
      kind: 'cli',
      model: 'codex-cli',
      available: true,
      detail: 'codex-cli 0.177.4 · Logged in using ChatGPT',
    },
    {
      target: 'claude-cli',
      id: 'claude-cli',
      kind: 'cli',
      model: 'claude-cli',
      available: true,
      detail: '2.1.358 (Claude Code)',
    },
  ])
  await expect(routes.connect('api')).rejects.toThrow('The api route does not have an interactive sign-in.')
  await expect(routes.connect('codex-cli')).resolves.toBeUndefined()
})

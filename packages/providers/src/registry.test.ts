import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { afterEach, expect, test } from 'vitest'
import { supportsBatch } from './provider.ts'
import { ProviderRegistry } from './registry.ts'
import { DEFAULT_ROUTING } from './routing.ts'

const systemPath = process.env.PATH
const agents = new CommandLineAgents()
process.env.PATH = agents.path
afterEach(() => {
  process.env.PATH = systemPath
  agents.remove()
})

test('each stage has the route that the settings name, and one adapter serves a route for good', async () => {
  const registry = new ProviderRegistry({ routing: { learn: 'api', review: 'claude-cli' }, apiKey: '' })
  expect(registry.for('review').id).toBe('claude-cli')
  expect(registry.for('sort').id).toBe('codex-cli')
  expect(registry.for('learn')).toBe(registry.get('api'))
  expect(Object.keys(registry.routing)).toEqual(Object.keys(DEFAULT_ROUTING))
  expect(registry.targets().filter((target) => supportsBatch(registry.get(target)))).toEqual(['api'])
  expect(await registry.report()).toEqual([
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
      detail: 'codex-cli 0.98.0 · Logged in using ChatGPT',
    },
    {
      target: 'claude-cli',
      id: 'claude-cli',
      kind: 'cli',
      model: 'claude-cli',
      available: true,
      detail: '2.1.30 (Claude Code)',
    },
  ])
  await expect(registry.connect('api')).rejects.toThrow('The api route does not have an interactive sign-in.')
  await expect(registry.connect('codex-cli')).resolves.toBeUndefined()
})

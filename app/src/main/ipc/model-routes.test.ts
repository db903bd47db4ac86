import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openApp } from './testing/open-app.ts'

/** Codex is installed, but nobody is signed in to it. */
function appWithCodex() {
  const agents = new CommandLineAgents()
  agents.codex.change({ signedIn: false })
  vi.stubEnv('PATH', agents.path)
  vi.stubEnv('DISPLAY', ':0')
  onTestFinished(() => {
    vi.unstubAllEnvs()
    agents.remove()
  })
  return { ...openApp(), codex: agents.codex }
}

test('each stage says which route it runs on, and signing in makes the routes available', async () => {
  const { tolvane } = appWithCodex()
  const signedOut = await tolvane.providerRoutes()
  const stages = ['review', 'sort', 'task', 'chase', 'brief', 'draft', 'learn', 'chat']
  expect(signedOut.map(({ stage }) => stage)).toEqual(stages)
  expect(signedOut[0]).toEqual({
    stage: 'review',
    stageName: 'Reviewer · scoring',
    why: 'every message · five threads a call',
    target: 'codex-cli',
    kind: 'cli',
    model: 'codex-cli',
    available: false,
    reason: expect.stringContaining('not connected'),
  })

  const signedIn = await tolvane.connectAiProvider('codex-cli')
  expect(signedIn.map(({ available }) => available)).toEqual(stages.map(() => true))
})

test('a sign-in that waits for a closed tab is begun again by who asks for that', async () => {
  const { tolvane, codex } = appWithCodex()
  codex.change({ takesMs: { signIn: 3_600_000, status: 0, answer: 0 } })
  const waiting = tolvane.connectAiProvider('codex-cli')
  const logins = () => codex.calls().filter(({ args }) => args.join() === 'login')
  await expect.poll(logins).toHaveLength(1)
  codex.change({ takesMs: { signIn: 0, status: 0, answer: 0 } })
  await tolvane.connectAiProvider('codex-cli', true)
  expect((await waiting)[0]?.available).toBe(true)
  expect(logins()).toHaveLength(2)
})

test('a window can start no other program', async () => {
  const { tolvane, codex } = appWithCodex()
  await expect(tolvane.connectAiProvider('claude-cli' as never)).rejects.toThrow('Unknown AI provider "claude-cli".')
  for (const odd of [['codex-cli'], { toString: 1 }]) {
    await expect(tolvane.connectAiProvider(odd as never)).rejects.toThrow('Unknown AI provider "".')
  }
  expect(codex.calls()).toEqual([])
})

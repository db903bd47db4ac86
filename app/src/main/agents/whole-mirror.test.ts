import { setImmediate } from 'node:timers/promises'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { configuredApp, type MailboxApp } from '../session/testing/mailbox-app.ts'
import { drainWaitingMail } from './drain-agents.ts'
import { AGENT_NAMES } from './queue-agents.ts'

const HOUR_MS = 60 * 60_000

/** What a pass or a call has set off has come to its end. */
async function agentsRest({ process: { services } }: MailboxApp): Promise<void> {
  for (let n = 0; n < 10; n++) {
    await setImmediate()
    await expect.poll(() => AGENT_NAMES.some((name) => services.runner.isRunning(name))).toBe(false)
  }
}

test.each(['microsoft', 'google'] as const)(
  'until the user’s own answers in a %s mailbox are read, nothing sets the agents to work, and then they begin by themselves',
  async (provider) => {
    for (const kind of ['debug', 'log', 'warn', 'error'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
    const agents = new CommandLineAgents()
    onTestFinished(() => agents.remove())
    vi.stubEnv('PATH', agents.path)
    vi.stubEnv('DISPLAY', ':0') // where Codex opens the browser to sign in
    const app = await configuredApp()
    const service = provider === 'google' ? app.gmail : app.graph
    const at = (hoursAgo: number) => new Date(Date.now() - hoursAgo * HOUR_MS).toISOString()
    service.mailbox.add({ conversationId: 'hall', text: 'Can you do Friday?', receivedAt: at(3) })
    for (let n = 0; n < 60; n++) service.mailbox.add({ receivedAt: '2020-03-02T09:00:00Z' })
    const answer = { conversationId: 'hall', text: 'Friday works.', folder: 'sentitems', receivedAt: at(2) }
    service.mailbox.add({ id: 'own-answer', ...answer })

    // The sync comes as far as the user's own mail. Gmail's lies behind that of the Inbox.
    const sent = encodeURIComponent(app.graph.mailbox.folder('sentitems')?.id ?? '')
    const own = provider === 'google' ? '/own-answer' : `${sent}/messages/delta`
    const { fetch } = service
    let line = Promise.withResolvers<void>()
    let asked = 0
    Object.assign(service, {
      async fetch(url: string, init: RequestInit) {
        if (url.includes(own)) asked++
        if (url.includes(own)) await line.promise
        return fetch(url, init)
      },
    })
    await app.ask('connectMailbox', provider)
    await expect.poll(() => asked).toBe(1)
    const inbox = (await app.ask('mailLocations')).find(({ systemRole }) => systemRole === 'inbox')
    await app.ask('hydrateMailboxPage', { locationId: inbox?.id }, true)
    await app.ask('connectAiProvider', 'codex-cli')
    await app.ask('setAgentAuto', 'reviewer', true)
    await agentsRest(app)
    expect(await app.ask('runReviewer')).toMatchObject({
      reviewed: 0,
      error: expect.stringContaining('still coming in'),
    })
    await expect(app.ask('startBackfill')).rejects.toThrow('still coming in') // it would read a part, and be done
    expect(agents.codex.completions()).toEqual([])

    line.reject(new TypeError('fetch failed'))
    await app.passEnded()
    await agentsRest(app)
    expect(agents.codex.completions()).toEqual([])

    line = Promise.withResolvers()
    await app.restart()
    app.process.services.session.start()
    await drainWaitingMail(app.process.services, 'startup')
    await agentsRest(app)
    expect(agents.codex.completions()).toEqual([])

    line.resolve()
    await app.passEnded()
    await expect.poll(() => app.process.services.triage.counts().all).toBe(1)
    await agentsRest(app)
    const requests = agents.codex.completions().map(({ prompt = '' }) => prompt)
    expect(requests.filter((prompt) => !prompt.includes('Friday works.'))).toEqual([])
    expect(app.process.services.session.lacksOwnMail).toBe(false)
  },
)

/*
 * Runs the app against fake Gmail and Graph mailboxes and a scripted Codex, to pin down what sets
 * the agents to work and what must not. A test changes the mailbox, then syncs, reads a page or
 * alters a setting, and looks at the counts, failures or drafts that follow. Passes run in the
 * background, so what should come is polled for, while what should not come needs a wait first, or
 * the check would pass too early. The environment is stubbed before `configuredApp` starts the
 * app.
 */
import { setImmediate } from 'node:timers/promises'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import type { ScriptedAgent } from '@tolvane/testkit/models/scripted-agent.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { configuredApp } from '../session/testing/mailbox-app.ts'

/** Codex, which finds in each mail a promise that somebody has not kept, and no reason to remind them of it. */
function signedInCodex(): ScriptedAgent {
  const agents = new CommandLineAgents()
  vi.stubEnv('PATH', agents.path)
  onTestFinished(() => agents.remove())
  const promise = { title: 'Send the list', owner: 'Ben', due_at: '2026-01-05', needs_decision: false, evidence: '' }
  // One answer holds the fields of several agents at once: a category, a task, a draft body. The
  // mails that are to yield a task or a draft contain "the list", as in "Ben will send the list.";
  // those about gas do not.
  agents.codex.know('the list', {
    category: 'needs_reply',
    tasks: [{ ...promise, confidence: 0.9 }],
    should_draft: true,
    body: 'Where is it?',
  })
  return agents.codex
}

test.each(['microsoft', 'google'] as const)(
  'new mail of a %s mailbox sets the agents to work, a read mark does not',
  async (provider) => {
    signedInCodex()
    const app = await configuredApp()
    const { runner } = app.process.services
    const { mailbox, requests } = provider === 'google' ? app.gmail : app.graph
    const arrive = () => mailbox.add({ text: 'Ben will send the list.', receivedAt: new Date().toISOString() })
    const done = async () => {
      const agents = ['reviewer', 'sorter', 'tasker', 'drafter', 'chaser']
      const stats = await Promise.all(agents.map((agent) => app.ask('agentStats', agent)))
      return stats.map(({ processedToday }) => processedToday)
    }
    const first = arrive()
    await app.ask('connectMailbox', provider)
    await expect.poll(done).toEqual([1, 1, 1, 1, 1])
    // The pass has to be over before the read mark: a Chaser still busy with the first mail would
    // look like one that the mark had started.
    await expect.poll(() => runner.isRunning('chaser')).toBe(false)

    mailbox.markRead(first)
    // One upserted mail proves that the sync did bring the mark, so that the idle Chaser below
    // means something.
    expect(await app.ask('syncNow')).toMatchObject({ upserted: 1 })
    await setImmediate() // what a sync sets off has begun by now
    expect(runner.isRunning('chaser')).toBe(false) // it would ask again about the reminder that it declined

    arrive()
    await app.ask('syncNow')
    await expect.poll(done).toEqual([2, 2, 2, 2, 2]) // what was declined is asked about again tomorrow
    await expect.poll(() => runner.isRunning('chaser')).toBe(false)
    // The run by hand takes in the tasks of both mails, though their reminders were declined
    // today.
    expect(await app.ask('runChaser')).toMatchObject({ scanned: 2 }) // the user may ask today
    const replies = [{ bodyText: 'Where is it?' }, { bodyText: 'Where is it?' }]
    expect(await app.ask('composeDrafts')).toMatchObject(replies)
    // A request for a token may be a write by its method, but it changes no mail.
    const changes = requests.filter(({ method, path }) => method !== 'GET' && !path.includes('/token'))
    expect(changes).toEqual([]) // only the user sends, archives and moves
  },
)

test.each(['microsoft', 'google'] as const)(
  'an answer from the phone withdraws the reply to a %s mail',
  async (provider) => {
    signedInCodex()
    const app = await configuredApp()
    const { mailbox } = provider === 'google' ? app.gmail : app.graph
    const question = { conversationId: 'list', from: 'Ana <ana@kestrel.example>' }
    // A minute older than the answer below, so that the order of the two in their shared
    // conversation is beyond doubt.
    mailbox.add({ ...question, text: 'Ben has the list?', receivedAt: new Date(Date.now() - 60_000).toISOString() })
    await app.ask('connectMailbox', provider)
    const waiting = async () => [(await app.ask('composeDrafts')).length, (await app.ask('drafts')).length]
    await expect.poll(waiting).toEqual([1, 1])

    const answer = { conversationId: 'list', folder: 'sentitems', from: mailbox.address, to: ['ana@kestrel.example'] }
    mailbox.add({ ...answer, text: 'Here.', receivedAt: new Date().toISOString() })
    await app.ask('syncNow')
    // Read once and not polled: by the time that `syncNow` resolves, both lists have to be empty.
    expect(await waiting()).toEqual([0, 0])
  },
)

test('the agents read what came before Codex was connected as soon as it is', async () => {
  const codex = signedInCodex()
  codex.change({ signedIn: false })
  vi.stubEnv('DISPLAY', ':0') // where Codex opens the browser to sign in
  const app = await configuredApp()
  app.graph.mailbox.add({ text: 'Ben will send the list.' })
  await app.ask('connectMailbox', 'microsoft')
  const { agentFailures } = app.process.services
  const failing = () => agentFailures.recent().filter(({ resolvedAt }) => resolvedAt === null)
  await expect.poll(failing).toHaveLength(2) // the Reviewer's and the Sorter's

  await app.ask('connectAiProvider', 'codex-cli')
  await expect.poll(() => app.ask('composeDrafts')).toHaveLength(1)
  expect(failing()).toEqual([])
})

test('mail that came while the Reviewer was on Manual is judged as soon as it is not', async () => {
  signedInCodex()
  const app = await configuredApp()
  await app.ask('setAgentAuto', 'reviewer', false)
  app.graph.mailbox.add({ subject: 'Gas leak', text: 'Gas in hall 2.', receivedAt: new Date().toISOString() })
  await app.ask('connectMailbox', 'microsoft')
  // Without this wait, the 0 below could merely mean that no pass had got there yet.
  await app.passEnded()
  const judged = () => app.process.services.triage.counts().all
  expect(judged()).toBe(0)
  await app.ask('setAgentAuto', 'reviewer', true)
  await expect.poll(judged).toBe(1)
})

test.each([
  ['google', {}],
  ['microsoft', { search: 'gas' }],
] as const)(
  'new mail that a window reads before the sync sets the agents to work, with %s',
  async (provider, query) => {
    signedInCodex()
    const app = await configuredApp()
    await app.ask('connectMailbox', provider)
    await app.passEnded()
    const { mailbox } = provider === 'google' ? app.gmail : app.graph
    mailbox.add({ subject: 'Gas leak', text: 'Gas in hall 2.', receivedAt: new Date().toISOString() })
    // No `syncNow` follows: `added: 1` shows that this read brought the mail in, and the judgement
    // has to come of that.
    expect(await app.ask('hydrateMailboxPage', query, true)).toMatchObject({ added: 1 })
    await expect.poll(() => app.process.services.triage.counts().all).toBe(1)
  },
)

test('older pages of a list start no agent again for what none could judge', async () => {
  vi.stubEnv('PATH', '') // there is no model
  const app = await configuredApp()
  const { mailbox } = app.graph
  const { id: folder } = mailbox.addFolder('Old projects')
  for (let n = 0; n < 120; n++) mailbox.add({ folder, receivedAt: '2020-03-02T09:00:00Z' })
  mailbox.add({ receivedAt: new Date().toISOString() })
  await app.ask('connectMailbox', 'microsoft')
  const { agentFailures } = app.process.services
  // A repeated failure raises the `occurrences` of its entry, so a second attempt by both agents
  // reads [2, 2] and not four entries.
  const attempts = () => agentFailures.recent().map(({ occurrences }) => occurrences)
  await expect.poll(attempts).toEqual([1, 1]) // the Reviewer's and the Sorter's

  await app.ask('hydrateMailboxPage', {}, true)
  await expect.poll(attempts).toEqual([2, 2])
  // The 50 added mails show that an older page really came in, so the unchanged counts below are
  // no accident.
  expect(await app.ask('hydrateMailboxPage', {})).toMatchObject({ added: 50 })
  await setImmediate()
  await setImmediate()
  expect(attempts()).toEqual([2, 2])
})

/*
 * Drives the agent calls through the bridge: settings, refusals, the day's figures and the log of
 * actions. Each test opens an app of its own. Those about settings and refusals need no mail,
 * while the others feed mail in with receive and run an agent before they read anything. The
 * expected numbers add up from the steps above them, so a changed step changes what the later
 * lines must say.
 */
import { expect, test } from 'vitest'
import { agentsApp, mails } from '../agents/testing/agents-app.ts'
import { openApp } from './testing/open-app.ts'

test('an agent’s settings are answered as they were kept', async () => {
  const { tolvane } = openApp()
  const drafter = (agents: Awaited<ReturnType<typeof tolvane.setAgentAuto>>) =>
    agents.find(({ id }) => id === 'drafter')
  expect(drafter(await tolvane.setAgentAutonomy('drafter', 'suggest'))?.autonomy).toBe('suggest')
  expect(drafter(await tolvane.setAgentAuto('drafter', false))?.runsAutomatically).toBe(false)
  // The handler passes on any finite number, and what comes back is held between 0.5 and 0.95. A
  // floor outside that range is moved to the nearer end, not refused.
  expect(drafter(await tolvane.setAgentConfidence('drafter', 0.2))?.confidenceFloor).toBe(0.5)
  expect(drafter(await tolvane.setAgentConfidence('drafter', 1))?.confidenceFloor).toBe(0.95)
})

test('what can’t be set is refused, and changes nothing', async () => {
  const { tolvane } = openApp()
  const before = await tolvane.agents()
  await expect(tolvane.setAgentAutonomy('drafter', 'auto_low_risk')).rejects.toThrow('Auto-send is not available')
  await expect(tolvane.setAgentAutonomy('drafter', 'all' as never)).rejects.toThrow()
  // asText has turned null into undefined by then, so the store must refuse a missing level as
  // well as an unknown one.
  await expect(tolvane.setAgentAutonomy('drafter', null as never)).rejects.toThrow()
  await expect(tolvane.setAgentConfidence('system', 0.8)).rejects.toThrow('Unknown agent: system')
  await expect(tolvane.setAgentConfidence('drafter', '0.8' as never)).rejects.toThrow(
    'Confidence threshold must be a number.',
  )
  // The whole answer is compared, so a refused call that had already written something would show
  // here.
  expect(await tolvane.agents()).toEqual(before)
})

test('an undo that can’t be done says why', async () => {
  const { tolvane } = openApp()
  await expect(tolvane.undoAction('gone')).rejects.toThrow('No such action: gone')
})

test('an agent’s figures tell what it did today, what waits, and where the user disagrees', async () => {
  const { tolvane, receive, services } = agentsApp()
  receive(...mails(3))
  await tolvane.runReviewer(2)
  await tolvane.runTasker()
  // Two of the three mails are judged. One judgement is called wrong, the other good and then
  // undone. The undo takes it out of the day's work but not out of the verdicts, so the rate is 1
  // of 2. Outstanding are the mail never judged and the one that the undo gave back.
  const [first, second] = await tolvane.activity(100, 'reviewer')
  await tolvane.recordFeedback(first?.id ?? '', 'wrong', 'Lists can wait.')
  await tolvane.recordFeedback(second?.id ?? '', 'good')
  await tolvane.undoAction(second?.id ?? '')

  const lastActiveAt = expect.any(String)
  expect(await tolvane.agentStats('reviewer')).toEqual({
    agent: 'reviewer',
    model: services.providers.for('review').model,
    agreementRate: 0.5,
    judged: 2,
    processedToday: 1, // the other judgement went with its undo
    outputToday: 1,
    actionsToday: 1,
    outstanding: 2,
    lastActiveAt,
    heldOpen: 0,
    disagreements: [{ summary: first?.summary, ruleWritten: true }],
  })
  // Nobody judged the Tasker's work, so its rate is null and not 0.
  const tasker = { processedToday: 2, outputToday: 2, outstanding: 0, agreementRate: null, judged: 0, lastActiveAt }
  expect(await tolvane.agentStats('tasker')).toMatchObject(tasker)
  expect(await tolvane.agentStats('vesk')).toMatchObject({ processedToday: 0, outstanding: 0, lastActiveAt: undefined })
  for (const id of ['system', '']) await expect(tolvane.agentStats(id)).rejects.toThrow(`Unknown agent: ${id}`)
})

test('what the Reviewer left to the user no longer waits once they have dealt with it', async () => {
  const { tolvane, receive, route } = agentsApp()
  // A confidence of 0.3 lies below 0.5, the lowest floor the settings keep, so both mails are held
  // for the user.
  route.know('the list', { confidence: 0.3 })
  receive('Price list', 'Guest list')
  await tolvane.runReviewer()
  expect(await tolvane.agentStats('reviewer')).toMatchObject({ heldOpen: 2 })
  await tolvane.completeThread('Price list')
  expect(await tolvane.agentStats('reviewer')).toMatchObject({ heldOpen: 1 })
  expect(await tolvane.agentStats('tasker')).toMatchObject({ heldOpen: 0 })
})

test('the log of all actions can be narrowed to one agent, and a damaged entry doesn’t break it', async () => {
  const { tolvane, receive, services } = agentsApp()
  receive(...mails(3))
  await tolvane.runReviewer()
  await tolvane.setThreadHidden('mail 1', true)
  // This is valid JSON but no record, so the payload is answered as an empty one. The entry stays
  // reversible, because that is read from the inverse payload.
  services.db.exec(`UPDATE action SET payload = '[1]' WHERE agent = 'system'`)
  const [hidden, judged] = await tolvane.activity()
  expect(hidden).toMatchObject({ agent: 'system', type: 'thread.hide', reversible: true, payload: {} })
  expect(judged).toMatchObject({
    agent: 'reviewer',
    type: 'classify',
    hasSideEffect: false,
    noteBecomesRule: true,
    payload: { category: 'needs_reply' },
  })
  // A limit of 0 is raised to 1.
  expect(await tolvane.activity(0)).toHaveLength(1)
  expect((await tolvane.activity(2, 'reviewer')).map(({ agent }) => agent)).toEqual(['reviewer', 'reviewer'])
  await expect(tolvane.activity(100, 'system')).rejects.toThrow('Unknown agent: system')
})

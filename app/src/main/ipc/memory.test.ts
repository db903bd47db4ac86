import { expect, test } from 'vitest'
import { agentsApp } from '../agents/testing/agents-app.ts'

test('memory and rules are kept as the user left them', async () => {
  const { tolvane, services } = agentsApp()
  const { memory } = services
  const fact = { category: 'vendor', sourceKind: 'org_chart', confidence: 'high' } as const
  const first = memory.add({ ...fact, statement: 'Kestrel bills monthly.' }).id
  const second = memory.add({ ...fact, statement: 'Rates rise in May.', sourceKind: 'inference' }).id
  expect(await tolvane.memoryList('all', 'true' as never)).toMatchObject([
    { id: second, confirmed: false, source: 'inference' },
    { id: first, confirmed: true, source: 'org chart' },
  ])
  await tolvane.memoryEdit(second, 'Rates rise in June.')
  await tolvane.memoryDrop(first)
  expect(await tolvane.memoryList('vendor')).toMatchObject([{ statement: 'Rates rise in June.', confirmed: true }])
  expect(await tolvane.memoryCounts()).toMatchObject({ total: 1, unconfirmed: 0 })

  await expect(tolvane.addRule('  ')).rejects.toThrow('A rule needs some text.')
  await tolvane.addRule(' Answer Ana first. ')
  const [rule] = await tolvane.rules()
  expect(rule).toMatchObject({ text: 'Answer Ana first.', fromFeedback: false })
  await tolvane.removeRule(rule.id)
  expect(await tolvane.rules()).toEqual([])
})

test('a brief is written once there is something to tell, and a route that is signed out is no quiet day', async () => {
  const { tolvane, route, receive, services } = agentsApp()
  expect(await tolvane.generateBrief()).toEqual({})
  receive('Price list')
  await services.runner.run('reviewer', 25, { trigger: 'you' })
  expect((await tolvane.generateBrief()).brief).toMatchObject({ messagesRead: 1 })
  expect(await tolvane.brief()).toMatchObject({ messagesRead: 1 })
  route.report = { available: false, reason: 'Sign in to Codex first.' }
  const calls = route.requests.length
  expect(await tolvane.generateBrief()).toEqual({ error: 'Sign in to Codex first.' })
  expect(route.requests).toHaveLength(calls)
})

test('sent mail is read while the state of it is asked for', async () => {
  const { tolvane, receive, services } = agentsApp()
  expect(await tolvane.startBackfill()).toMatchObject({ phase: 'failed', availableMessages: 0 })
  receive('Price list')
  services.db.exec('UPDATE message SET is_from_me = 1')
  expect(await tolvane.startBackfill()).toMatchObject({ phase: 'processing', total: 1, availableMessages: 1 })
  await expect.poll(() => tolvane.backfillState()).toMatchObject({ phase: 'done', messagesRead: 1 })
  expect(Object.keys(await tolvane.backfillState())).not.toContain('before')
  expect(await tolvane.cancelBackfill()).toMatchObject({ phase: 'idle' })
})

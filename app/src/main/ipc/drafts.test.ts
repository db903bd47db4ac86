import { expect, test } from 'vitest'
import { agentsApp } from '../agents/testing/agents-app.ts'

test("an agent's reply opens in the composer under its own id, and says what it drew on", async () => {
  const { tolvane, services, receive } = agentsApp()
  const { runner, db, memory, compose } = services
  const fact = { category: 'preference', sourceKind: 'file', confidence: 'high' } as const
  const known = memory.add({ ...fact, statement: 'You answer in two lines.' })
  receive('Price list')
  const threadId = db.prepare<[], string>('SELECT id FROM thread').pluck().get() ?? ''
  await runner.run('drafter', [threadId], { trigger: 'you', mode: 'explicit', forceDraft: true })

  const [draft] = await tolvane.drafts()
  expect(draft).toMatchObject({
    threadId,
    kind: 'reply',
    state: 'pending',
    threadSubject: 'Price list',
    onLiveMailbox: true,
  })
  expect(await tolvane.threadDrafts(threadId)).toMatchObject([{ id: draft.id, threadSubject: null }])
  expect(await tolvane.draftRationale(draft.id)).toMatchObject({
    provider: 'anthropic-api',
    memories: [{ id: known.id, text: 'You answer in two lines.' }],
  })
  expect(await tolvane.draftRationale('other')).toBeNull()
  const sourceMessageId = db.prepare<[], string>('SELECT id FROM message').pluck().get()
  expect(await tolvane.composeDrafts()).toMatchObject([
    {
      id: draft.id,
      mode: 'reply',
      origin: 'drafter',
      subject: 'Price list',
      sourceMessageId,
      bodyText: draft.bodyText,
    },
  ])

  compose.discard(draft.id)
  await runner.run('drafter', 24, { trigger: 'you' })
  expect(await tolvane.composeDrafts()).toEqual([]) // what the user threw away does not come back
})

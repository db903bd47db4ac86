/*
 * Drives the chat through the bridge, from a question to its answer, its proposals and their undo,
 * then through refusals, questions asked at once and a restart in mid-answer. The route is
 * scripted: know sets a standing reply, and next sets what becomes of the coming request. Most
 * checks read the history back, because what was kept matters as much as what was answered.
 */
import { expect, test } from 'vitest'
import type { TolvaneBridge } from '#shared/bridge.ts'
import type { ChatTurnView } from '#shared/views/chat.ts'
import { agentsApp } from '../agents/testing/agents-app.ts'

const STILL_READING = 'Vesk is still reading the last one. Ask again in a moment.'

/**
 * The app has received one mail, so the first thread found is the one that mail made.
 */
function appWithThread() {
  const app = agentsApp()
  app.receive('Rates')
  const threadId = app.services.db.prepare<[], string>('SELECT id FROM thread').pluck().get() ?? ''
  app.route.know('Rates', { reply: 'It waits for Ana.', proposals: [{ kind: 'hide', label: 'Hide it' }] })
  return { ...app, threadId }
}

/**
 * Puts the error in place of the body, so a failed answer shows up in the list by its message.
 */
const said = async (tolvane: TolvaneBridge, ...about: Parameters<TolvaneBridge['chatHistory']>) =>
  (await tolvane.chatHistory(...about)).map(({ body, error }) => error ?? body)

test('a conversation keeps what was asked, what was answered, and what came of it', async () => {
  const { tolvane, threadId } = appWithThread()
  // The question is kept without the spaces around it. 'gone' names no thread, but stays among the
  // references under its own id.
  const outcome = await tolvane.askVesk(null, ' And this? ', [threadId, 'gone'])
  expect(outcome).toMatchObject({ dropped: [], limitReached: false, turn: { body: 'It waits for Ana.' } })
  const [offer] = outcome.turn?.proposals ?? []
  expect(offer).toMatchObject({ state: 'offered', targetThreadId: threadId, targetSubject: 'Rates', undone: false })
  expect(await tolvane.chatConversations()).toMatchObject([{ turns: 2, offered: 1 }])

  const { actionId = '' } = await tolvane.applyProposal(offer.id)
  await tolvane.recordFeedback(outcome.turn?.actionId ?? '', 'good')
  await tolvane.undoAction(actionId)
  // 7 is no text, so the handler reads it as no thread and answers with the general conversation.
  const [question, answer] = await tolvane.chatHistory(7 as never)
  expect(question).toMatchObject({
    body: 'And this?',
    referenceThreads: [
      { threadId, subject: 'Rates' },
      { threadId: 'gone', subject: 'gone' },
    ],
  })
  // The proposal stays applied after the undo, and only the flag beside it changes.
  expect(answer).toMatchObject({ verdict: 'good', proposals: [{ state: 'applied', changed: true, undone: true }] })
})

test('a thread and a task on it have conversations of their own', async () => {
  const { tolvane, services, threadId } = appWithThread()
  const taskId = services.tasks.create({ title: 'Call Ana', threadId })
  await tolvane.askVesk(threadId, 'Why is it here?')
  await tolvane.askVesk(null, 'What next?', undefined, taskId)
  expect(await said(tolvane, threadId)).toEqual(['Why is it here?', 'It waits for Ana.'])
  expect(await said(tolvane, null, taskId)).toEqual(['What next?', 'It waits for Ana.'])
  // The task decides once one is named. A task that is gone gives an empty list, not the
  // conversation of the thread sent with it.
  expect(await said(tolvane, threadId, 'gone')).toEqual([])
  expect((await tolvane.chatConversations()).map(({ subject }) => subject)).toEqual(['Call Ana', 'Rates'])
})

// Each row names the case, prepares the app, and gives the question with its task and the sentence
// expected.
test.each<[string, (app: ReturnType<typeof appWithThread>) => unknown, string[], string]>([
  ['blank', () => {}, [' '], 'Nothing was asked.'],
  ['about a task that is gone', () => {}, ['So?', 'gone'], 'That task no longer exists.'],
  [
    'asked while Vesk is off',
    ({ services }) => services.db.exec(`UPDATE agent SET enabled = 0`),
    ['So?'],
    'Vesk is turned off — see Agents.',
  ],
  [
    'asked while the route is down',
    ({ route }) => (route.report = { available: false }),
    ['So?'],
    'The anthropic-api route is not usable: unknown',
  ],
])('a question that is %s is refused, and nothing of it is kept', async (_, prepare, [question, taskId], error) => {
  const app = appWithThread()
  prepare(app)
  const refused = { dropped: [], costCents: null, durationMs: 0, error, limitReached: false }
  expect(await app.tolvane.askVesk(null, question, [], taskId)).toEqual(refused)
  expect(await app.tolvane.chatConversations()).toEqual([])
  // The route saw no request, so the refusal came before anything was sent.
  expect(app.route.requests).toEqual([])
})

test('there is one question at a time, also after one that failed', async () => {
  const { tolvane, route, threadId } = appWithThread()
  // Holds for one request only. The third question gets the standing reply again.
  route.next(new Error('The line went dead.'))
  // All three start before the first is answered. The second is refused because one is out, but
  // the blank one for being blank, so that check comes first.
  const [first, second, blank] = await Promise.all(
    ['One?', 'Two?', ''].map((question) => tolvane.askVesk(threadId, question)),
  )
  expect(first).toMatchObject({ error: 'The line went dead.', turn: { role: 'agent', body: '' } })
  expect([second.error, blank.error]).toEqual([STILL_READING, 'Nothing was asked.'])
  expect(await tolvane.askVesk(threadId, 'Three?')).toMatchObject({ turn: { body: 'It waits for Ana.' } })
  // The question that was refused left no trace, while the one that failed kept both its turns.
  expect(await said(tolvane, threadId)).toEqual(['One?', 'The line went dead.', 'Three?', 'It waits for Ana.'])
})

test('a question that is out when the application quits is still there with the next start', async () => {
  const { tolvane, route, restart, services, threadId } = appWithThread()
  const { promise: thought, resolve: think } = Promise.withResolvers<void>()
  // The route holds its answer until think is called, which keeps the question out for as long as
  // the test needs.
  route.next(thought)
  const asked = tolvane.askVesk(threadId, 'Why is it here?')
  // Until the route has the request, the question might not count as out yet.
  await expect.poll(() => route.requests).toHaveLength(1)
  // A question stored without being asked. It is the newest turn of its conversation, yet nobody
  // is answering it, so the role alone must not mark it.
  services.chat.append({ threadId: null, role: 'user', body: 'And here?' })
  const isOut = ([newest]: readonly ChatTurnView[]) => newest?.isBeingAnswered
  expect(await tolvane.chatHistory(threadId).then(isOut)).toBe(true)
  expect(await tolvane.chatHistory(null).then(isOut)).toBe(undefined)
  const { tolvane: next } = await restart()
  // Lets the old answer go only after the restart. The old call still settles, with an error.
  think()
  await expect(asked).resolves.toMatchObject({ error: expect.any(String) })
  expect(await next.chatHistory(threadId).then(isOut)).toBe(undefined)
  await next.askVesk(threadId, 'Why is it here?')
  // The question left from before the restart isn't told to the model as an earlier conversation,
  // and asking it again doesn't store it twice.
  expect(route.requests.at(-1)?.messages[0].content).not.toContain('Earlier in this conversation')
  expect(await said(next, threadId)).toEqual(['Why is it here?', 'It waits for Ana.'])
  // Now it has an answer, so the same words count as a new question: two turns become four.
  await next.askVesk(threadId, 'Why is it here?')
  expect(await said(next, threadId)).toHaveLength(4)
})

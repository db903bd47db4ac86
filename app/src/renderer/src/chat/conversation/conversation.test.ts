/*
 * Checks how a conversation sends, queues, pauses and recovers questions, against a fake bridge in
 * place of the background process. `turns` is what that process has stored, and `localStorage` is
 * what a window leaves to the next one. A test usually opens a window, sends some questions and
 * then settles the held calls in an order of its own. A second `openWindow` stands for a new
 * window: it has a new `Conversation` and shares just those two stores with the first.
 */
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatOutcome, ChatTurnView } from '#shared/views/chat.ts'
import { readChatDraft, saveChatDraft } from './chat-draft.ts'
import type { ChatScope } from './chat-scope.ts'
import { Conversation } from './conversation.ts'

/**
 * Goes with a question whose body has "racks" in it, in `send` as in `store`. The sent question
 * and the stored turn then have the same threads, as `isSameQuestion` demands.
 */
const RACKS = { threadId: 'racks', subject: 'Racks' }
const GENERAL: ChatScope = { threadId: null }

/** What the background process holds. */
let turns: ChatTurnView[]
let bridge: FakeBridge

// The bridge reads `turns` at the time of the call, so a test can assign a new array and the next
// read of the history returns it.
beforeEach(() => {
  localStorage.clear()
  turns = []
  bridge = new FakeBridge({ chatHistory: () => turns })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

/**
 * A timer runs after the promise callbacks that are due, so a chain of answer, read and next
 * question has run through by then.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))
const said = () => turns.map(({ body, error }) => error ?? body)

/** A window without any memory, with a panel in it. */
async function openWindow(scope = GENERAL) {
  // Takes up the queue that an earlier window left for the same scope. Nothing is asked before
  // `open` has had the history read.
  const conversation = new Conversation(scope)
  const close = conversation.open({})
  await settled()
  return { conversation, close }
}

/**
 * `send()` takes its question from the draft, so each one is put there first. Its result is
 * ignored: a question that isn't taken stays in the draft.
 */
function send(conversation: Conversation, ...questions: readonly string[]): void {
  for (const body of questions) {
    saveChatDraft(conversation.key, { body, refs: body.includes('racks') ? [RACKS] : [] })
    conversation.send()
  }
}

const waiting = ({ state }: Conversation) => state.queue.map(({ body }) => body)
/**
 * A conversation that is never opened, so it shows what was stored and sends nothing.
 */
const stored = (scope = GENERAL) => waiting(new Conversation(scope))

/**
 * `more` comes last and can replace any field, such as `error`. The list is replaced and not added
 * to, so an array that was handed out earlier doesn't change.
 */
function store(role: ChatTurnView['role'], body: string, more: Partial<ChatTurnView> = {}): ChatTurnView {
  const referenceThreads = body.includes('racks') ? [RACKS] : []
  const refs = referenceThreads.map(({ threadId }) => threadId)
  const createdAt = new Date().toISOString()
  const turn = { id: `${turns.length}`, role, body, refs, referenceThreads, createdAt, proposals: [], ...more }
  turns = [...turns, turn]
  return turn
}

/** Answers, fails and refuses questions as the background process does, in the order that the test wants. */
function vesk() {
  // Places count from this call on. A second `vesk()` starts again at 0, and what the first one
  // held stays unanswered unless the test answers it.
  const asked = bridge.hold('askVesk')
  const outcome = { dropped: [], costCents: null, durationMs: 1, limitReached: false }
  const end = async (place: number, how: () => Partial<ChatOutcome>) => {
    // With no call at that place, `how` isn't run either, so no turns are stored for a question
    // that was never asked.
    asked[place]?.answer({ ...outcome, ...how() })
    await settled()
  }
  const question = (place: number) => asked[place]?.args[1] ?? ''
  return {
    asked: () => asked.map(({ args }) => args[1]),
    // Both turns are stored before the call returns, so a read of the history that follows finds
    // them.
    answer: (place: number) =>
      end(place, () => {
        store('user', question(place))
        return { turn: store('agent', `${question(place)} Yes.`) }
      }),
    // The question was accepted and is in the history, with an error for an answer. After `refuse`
    // nothing is stored, and after `lose` the call itself rejects.
    fail: (place: number) =>
      end(place, () => {
        store('user', question(place))
        return { turn: store('agent', '', { error: 'The line went dead.' }), error: 'The line went dead.' }
      }),
    refuse: (place: number) => end(place, () => ({ error: 'Vesk is turned off — see Agents.' })),
    lose: async (place: number) => {
      asked[place]?.fail('The window lost its process.')
      await settled()
    },
  }
}

test('what is written while Vesk answers goes out one by one, each in its turn', async () => {
  const { asked, answer } = vesk()
  const { conversation } = await openWindow()
  send(conversation, 'One?', 'And the racks?', 'Three?')
  // One? goes out at once and never enters the queue. The other two wait behind it.
  expect([asked(), waiting(conversation)]).toEqual([['One?'], ['And the racks?', 'Three?']])
  await answer(0)
  expect(waiting(conversation)).toEqual(['And the racks?', 'Three?']) // the one that is asked stays until it is stored
  expect(bridge.calls('askVesk').at(-1)).toEqual([null, 'And the racks?', ['racks'], undefined])
  await answer(1)
  await answer(2)
  expect(said()).toEqual(['One?', 'One? Yes.', 'And the racks?', 'And the racks? Yes.', 'Three?', 'Three? Yes.'])
  expect(conversation.state).toMatchObject({ turns, asking: null, queue: [], isPaused: false, problem: '' })
  expect(stored()).toEqual([])
})

test('a question ends in one change: it never shows twice, and never shows as neither asked nor answered', async () => {
  const { answer } = vesk()
  const { conversation } = await openWindow()
  const shown: string[] = []
  conversation.subscribe(() => {
    const { turns, asking, queue } = conversation.state
    // A null joins as an empty string, so a state with nothing out reads "One? | One? Yes. |  |
    // +1".
    shown.push([...turns.map(({ body }) => body), asking && `${asking.body} …`, `+${queue.length}`].join(' | '))
  })
  send(conversation, 'One?', 'Two?')
  await answer(0)
  await answer(1)
  const after = 'One? | One? Yes. |'
  // Repeats are dropped, and what is left is in order. Two? still counts in the queue while it is
  // asked, hence +1 in the fourth line. In the last one it leaves the queue just as its answer
  // appears.
  expect([...new Set(shown)]).toEqual([
    'One? … | +0',
    'One? … | +1',
    `${after}  | +1`,
    `${after} Two? … | +1`,
    `${after} Two? | Two? Yes. |  | +0`,
  ])
})

// A failed question is in the history, so the box stays empty. One that was refused or lost isn't,
// so it goes back to the box.
test.each([
  ['fail', { problem: '', refused: null }, ['Two?'], ''],
  ['refuse', { problem: 'Vesk is turned off — see Agents.', refused: { body: 'One?' } }, ['Two?'], 'One?'],
  ['lose', { problem: 'The window lost its process.', refused: { body: 'One?' } }, ['Two?'], 'One?'],
] as const)('the queue waits after a question that Vesk has to %s', async (how, shown, queue, inBox) => {
  const script = vesk()
  const { conversation } = await openWindow()
  send(conversation, 'One?', 'Two?')
  await script[how](0)
  expect(conversation.state).toMatchObject({ ...shown, asking: null, isPaused: true })
  expect([waiting(conversation), readChatDraft(conversation.key).body]).toEqual([queue, inBox])

  conversation.resume()
  await settled()
  await script[how](1) // the first of the queue
  // Two? came from the queue. If it fails it is stored and leaves; if it is refused or lost it
  // keeps its place.
  expect(waiting(conversation)).toEqual(how === 'fail' ? [] : ['Two?'])
  // The box still has One?, for a question from the queue doesn't return to the box.
  expect(readChatDraft(conversation.key).body).toBe(inBox === '' ? '' : 'One?')
  expect(script.asked()).toEqual(['One?', 'Two?'])
})

test('a refused question comes back with its threads, but never over newer work', async () => {
  const { refuse } = vesk()
  const { conversation } = await openWindow()
  send(conversation, 'And the racks?')
  await refuse(0)
  expect(readChatDraft(conversation.key)).toEqual({ body: 'And the racks?', refs: [RACKS] })
  send(conversation, 'And the racks?')
  // No words, but a thread: that counts as work, so the refused question must not replace it.
  saveChatDraft(conversation.key, { body: '', refs: [{ threadId: 'other', subject: 'Other' }] })
  await refuse(1)
  expect(readChatDraft(conversation.key)).toMatchObject({ body: '' })
  const { refused } = conversation.state
  if (refused) conversation.restore(refused)
  expect(conversation.state.problem).toBe('Send or clear your current message before restoring this question.')
  // A space without threads counts as blank, so the same question can now be restored.
  saveChatDraft(conversation.key, { body: ' ', refs: [] })
  if (refused) conversation.restore(refused)
  expect(readChatDraft(conversation.key)).toEqual({ body: 'And the racks?', refs: [RACKS] })
  expect(conversation.state).toMatchObject({ refused: null, problem: '' })
})

test('a refused question that is sent again can’t be restored and sent a third time', async () => {
  const { refuse } = vesk()
  const { conversation } = await openWindow()
  send(conversation, 'One?', 'Two?')
  await refuse(0)
  // Another question leaves the offer to restore One? standing. Sending One? itself withdraws it.
  send(conversation, 'Three?')
  expect(conversation.state.refused?.body).toBe('One?')
  send(conversation, 'One?')
  expect(waiting(conversation)).toEqual(['Two?', 'Three?', 'One?'])
  expect(conversation.state).toMatchObject({ refused: null, problem: '' })
})

test('only the first question of a paused queue ends the pause when it is taken off', async () => {
  const { asked, refuse, fail } = vesk()
  const { conversation } = await openWindow()
  send(conversation, 'One?', 'Two?', 'Three?', 'Four?')
  const idOf = (body: string) => conversation.state.queue.find((question) => question.body === body)?.id ?? -1
  await fail(0)
  // Three? is in the middle, so the pause holds and nothing goes out. Two? is the first, and
  // taking it off sends Four?.
  conversation.remove(idOf('Three?'))
  expect([asked(), waiting(conversation)]).toEqual([['One?'], ['Two?', 'Four?']])
  conversation.remove(idOf('Two?'))
  expect(asked()).toEqual(['One?', 'Four?'])
  // The id is found because a question stays in the queue while it is out. The removal has no
  // effect, and after the refusal Four? is still there.
  conversation.remove(idOf('Four?')) // it is being asked
  await refuse(1)
  expect(waiting(conversation)).toEqual(['Four?'])
})

test('a panel that goes takes nothing along, and the next one shows the answer', async () => {
  const { asked, answer } = vesk()
  const { conversation, close } = await openWindow()
  send(conversation, 'One?', 'Two?', 'Three?')
  await answer(0)
  close()
  // The answer arrives with no panel open. Two? leaves the queue, but Three? isn't sent until a
  // panel opens again.
  await answer(1)
  expect([asked(), waiting(conversation)]).toEqual([['One?', 'Two?'], ['Three?']]) // nobody looks
  conversation.open({})
  await settled()
  expect(asked()).toEqual(['One?', 'Two?', 'Three?'])
  await answer(2)
  expect(conversation.state.turns).toEqual(turns)
})

test('a panel that opens ends the pause', async () => {
  const { asked, refuse } = vesk()
  const { conversation, close } = await openWindow()
  send(conversation, 'One?', 'Two?')
  // Pauses the queue with Two? in it. It goes out on opening, without `resume()`.
  await refuse(0)
  close()
  conversation.open({})
  await settled()
  expect(asked()).toEqual(['One?', 'Two?'])
})

test.each([
  ['from the queue', ['One?', 'And the racks?', 'Three?']],
  ['at once', ['And the racks?', 'Three?']],
])('what a window asked %s before it closed is answered once', async (_, questions) => {
  const before = vesk()
  const first = await openWindow()
  send(first.conversation, ...questions)
  // With three questions, One? is answered first, so the one about the racks goes out from the
  // queue. With two it goes out at once and was never in the queue.
  if (questions.length > 2) await before.answer(0)
  // The window closes here. The process goes on answering.
  const { asked, answer } = vesk()
  const open = store('user', 'And the racks?')
  // The flag marks a question that the process is still working on. The new window shows it as out
  // and must not ask it again.
  turns = turns.with(-1, { ...open, isBeingAnswered: true })
  const { conversation } = await openWindow()
  expect(conversation.state).toMatchObject({ asking: { body: 'And the racks?' }, isInherited: true, isPaused: false })
  // Puts back the same turn without the flag, and the answer follows. The refresh has to notice
  // both before Three? may go.
  turns = turns.with(-1, open)
  store('agent', 'They come on Monday.')
  await conversation.refresh()
  expect([asked(), waiting(conversation)]).toEqual([['Three?'], ['Three?']])
  await answer(0)
  expect(said().slice(-4)).toEqual(['And the racks?', 'They come on Monday.', 'Three?', 'Three? Yes.'])
  expect([conversation.state.isInherited, stored()]).toEqual([false, []])
})

test('what was out when the application ended is asked again', async () => {
  vesk()
  send((await openWindow()).conversation, 'And the racks?', 'Two?')
  // Neither a flag nor an answer: nobody is working on it any more. The new window puts it ahead
  // of Two? and asks it again.
  store('user', 'And the racks?')
  const { asked } = vesk()
  const { conversation } = await openWindow()
  expect([asked(), waiting(conversation)]).toEqual([['And the racks?'], ['And the racks?', 'Two?']])
})

test('the queue also waits after a failure that came while no window was there', async () => {
  vesk()
  send((await openWindow()).conversation, 'One?', 'Two?')
  store('user', 'One?')
  store('agent', '', { error: 'The line went dead.' })
  const { asked } = vesk()
  const { conversation } = await openWindow()
  // Opening a panel doesn't send Two? here, because the history ends in a failure. It takes
  // `resume()`.
  expect([asked(), waiting(conversation), conversation.state.isPaused]).toEqual([[], ['Two?'], true])
  conversation.resume()
  await settled()
  expect(asked()).toEqual(['Two?'])
})

test('the same question twice in a row is asked twice', async () => {
  const { asked, answer } = vesk()
  const { conversation } = await openWindow()
  send(conversation, 'And now?', 'And now?', 'And now?')
  // The stored turn has the same words as the next in the queue. That one must not be taken for
  // answered.
  await answer(0)
  await answer(1)
  expect(asked()).toEqual(['And now?', 'And now?', 'And now?'])
})

test('nothing is asked before the conversation could be read', async () => {
  const { asked } = vesk()
  const key = 'tolvane-chat-queue:thread:racks'
  // An entry without `refs` must be readable, too. Its id matters at the end: the next question
  // gets 8.
  localStorage.setItem(key, JSON.stringify([{ id: 7, body: 'One?' }]))
  const history = bridge.hold('chatHistory')
  const { conversation } = await openWindow({ threadId: 'racks' })
  send(conversation, 'Two?')
  history[0]?.fail('The store is busy.')
  await settled()
  expect(conversation.state).toMatchObject({ history: 'failed', problem: 'The store is busy.' })
  send(conversation, 'Two?')
  // Neither attempt to send Two? got through: it is still in the box, and the stored One? waits.
  expect([asked(), waiting(conversation), readChatDraft(key).body]).toEqual([[], ['One?'], 'Two?'])
  conversation.reload()
  history[1]?.answer([])
  await settled()
  expect(conversation.state).toMatchObject({ history: 'read', problem: '' })
  // Two? was left in the box by the failed attempts, so it can be sent now without being written
  // again.
  expect(conversation.send()).toBe(true)
  expect([asked(), conversation.state.queue.map(({ id }) => id)]).toEqual([['One?'], [7, 8]])
})

test('of reads that overlap the newest counts, for all who wait for one', async () => {
  const { conversation } = await openWindow()
  // Held after the window has opened, so place 0 is the first refresh and not the read at opening.
  const reads = bridge.hold('chatHistory')
  const seen: string[] = []
  const refresh = async () => {
    await conversation.refresh()
    seen.push(conversation.state.turns.map(({ body }) => body).join())
  }
  refresh()
  refresh()
  reads[1]?.answer([store('user', 'new')])
  await settled()
  // The older read ends last, with an empty list. Taking it would wipe out the newer turns.
  reads[0]?.answer([])
  await settled()
  expect(seen).toEqual(['new', 'new'])
})

test('the queue takes 500, and keeps the next one in the box', async () => {
  vesk()
  const { conversation } = await openWindow()
  // One? goes out at once, "0" to "499" fill the queue, and "500" finds no room.
  send(conversation, 'One?', ...Array.from({ length: 501 }, (_, index) => `${index}`))
  expect(conversation.state.queue).toHaveLength(500)
  expect(conversation.state.problem).toBe('The local command queue is full at 500. Let it drain first.')
  expect(readChatDraft(conversation.key).body).toBe('500')
})

import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { threadMessage } from '@tolvane/testkit/page/thread-message.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { DraftView } from '#shared/views/drafts.ts'
import type { ThreadMessageView } from '#shared/views/mail.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { StoredDraft } from '../../compose/testing/stored-draft.ts'
import { CONNECTED } from '../../testing/quiet-system.ts'
import { tellViewsOfChange } from '../../window/changes-elsewhere.ts'
import { rememberedUpdateView, restoreUpdateThread } from '../../window/resume.ts'
import { Triage, type TriageProps } from './Triage.tsx'

let bridge: FakeBridge
let rows: TriageRow[]
let drafts: DraftView[]
let actions: number
const onRefresh = vi.fn()

const status = () => ({ accountCount: 1, actionsToday: { total: actions, reversed: 0 } }) as StoreStatus

const thread = (subject: string, given: Partial<TriageRow> = {}): TriageRow => ({
  threadId: subject,
  subject,
  messageCount: 1,
  lastMessageAt: '2026-08-18T06:00:00Z',
  urgencyScore: 50,
  category: 'needs_reply',
  confidence: 0.9,
  held: false,
  safety: false,
  classificationId: `judged ${subject}`,
  actionId: `action ${subject}`,
  ...given,
})
const draft = (threadId: string, kind: DraftView['kind']) =>
  ({ id: `${kind} ${threadId}`, threadId, kind, state: 'pending', stale: false }) as DraftView

beforeEach(() => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'] })
  rows = [thread('Price'), thread('Offer'), thread('Visit')]
  drafts = []
  actions = 0
  bridge = new FakeBridge({
    viewPrefs: () => ({ ...DEFAULT_VIEW_PREFS, triageTab: 'needs_reply' }),
    setViewPrefs: (change) => ({ ...DEFAULT_VIEW_PREFS, ...change }),
    storeStatus: status,
    triageQueue: () => rows,
    triageCounts: () => {
      const none = { needs_decision: 0, waiting: 0, fyi: 0, untracked: 0, held: 0 }
      return { ...none, all: rows.length, needs_reply: rows.length }
    },
    draftCounts: () => ({
      pending: 0,
      editing: 0,
      approved: 0,
      discarded: 0,
      live: drafts.length,
      replies: 0,
      nudges: 0,
    }),
    drafts: () => drafts,
    threadDrafts: (threadId) => drafts.filter((each) => each.threadId === threadId),
    agentFailureHistory: () => [],
    agentActivity: () => [],
    threadMessages: () => [],
    composeDrafts: () => [],
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const settle = (ms = 1) => act(() => vi.advanceTimersByTimeAsync(ms))

async function open(given: Partial<TriageProps> = {}) {
  const usual = { status: undefined, agents: undefined, focus: 'needs_reply' as const, navigation: 0, onRefresh }
  const props = { ...usual, ...given }
  const { rerender } = render(<Triage {...props} />)
  await settle()
  const navigate = async (change: Partial<TriageProps>) => {
    rerender(<Triage {...props} {...change} />)
    await settle()
  }
  return { navigate }
}

const row = (subject: string) => screen.getByRole('group', { name: subject, hidden: true }) // behind the reader too
const shown = () => [...document.querySelectorAll('.triage-row')].map((element) => element.ariaLabel)
const press = async (subject: string, key: string) => {
  fireEvent.keyDown(row(subject), { key })
  await settle()
}
const click = async (name: string | RegExp) => {
  fireEvent.click(screen.getByRole('button', { name }))
  await settle()
}

/** The thread "Price" has a reply now. */
function storeReply() {
  drafts = [draft('Price', 'reply')]
  const { draft: copy } = new StoredDraft({ id: 'reply Price', threadId: 'Price', bodyText: 'Ten.' })
  bridge.answers.composeDrafts = () => [copy]
  bridge.answers.composeDraft = () => copy
  bridge.answers.composePreview = () => ({
    signature: '',
    quoteHeader: null,
    quoteExcerpt: null,
    providerQuotes: false,
  })
  bridge.answers.mailboxCapabilities = () => CONNECTED.capabilities
}
const replyBody = () => screen.queryByRole<HTMLTextAreaElement>('textbox', { name: 'Message body' })?.value

test('nothing is counted before it is known which queue to read', async () => {
  bridge.hold('viewPrefs') // the first view of a window alone waits for them, so this test comes first
  await open({ focus: undefined })
  screen.getByText('loading')
})

test('a navigation opens its tab each time, the remembered one opens once, and only a choice is remembered', async () => {
  const { navigate } = await open({ focus: undefined })
  await navigate({ focus: 'waiting', navigation: 1 })
  await click(/^FYI/)
  await navigate({ focus: 'waiting', navigation: 1 }) // drawn again
  await navigate({ focus: 'waiting', navigation: 2 })
  const asked = bridge.calls('triageQueue').map(([tab]) => tab)
  expect(asked).toEqual(['needs_reply', 'waiting', 'fyi', 'waiting'])
  expect(bridge.calls('setViewPrefs')).toEqual([[{ triageTab: 'fyi' }]])
})

test('another queue has no ticks from the one before, whoever has opened it', async () => {
  const { navigate } = await open()
  await press('Offer', 'x')
  expect(screen.getByText('1 selected')).toBeTruthy()
  await navigate({ focus: 'waiting', navigation: 1 })
  expect(screen.queryByText('1 selected')).toBeNull()
})

test('more is loaded also when the limit stays, and a failed read leaves what there was', async () => {
  rows = Array.from({ length: 149 }, (_, number) => thread(`Mail ${number}`))
  bridge.answers.triageCounts = () => {
    return { all: 150, needs_reply: 150, needs_decision: 0, waiting: 0, fyi: 0, untracked: 0, held: 0 }
  }
  await open()
  await click('Load more')
  expect(bridge.calls('triageQueue')).toEqual([
    ['needs_reply', 150],
    ['needs_reply', 150],
  ])
  bridge.answers.triageCounts = () => {
    throw new Error('The local store is not open.')
  }
  await click('Load more')
  expect(screen.getByRole('alert').textContent).toBe('Could not refresh this queue: The local store is not open.Retry')
  expect(shown()).toHaveLength(149)
})

test('a draft is told to be elsewhere only where every thread would show', async () => {
  rows = [thread('Price')]
  drafts = [draft('Gone', 'reply')]
  const isTold = () => screen.queryByText(/^One draft is on a thread that this queue does not show/) !== null
  await open()
  const told = [isTold()]
  bridge.answers.triageCounts = () => {
    return { all: 2, needs_reply: 1, needs_decision: 1, waiting: 0, fyi: 0, untracked: 0, held: 0 }
  }
  await click(/^All/)
  told.push(isTold())
  rows = [...rows, thread('Offer')]
  await click('Load more')
  expect([...told, isTold()]).toEqual([false, false, true])
})

test('a row that is done can come back, and takes its tick with it', async () => {
  bridge.answers.completeThread = (threadId) => {
    rows = rows.filter((each) => each.threadId !== threadId)
    return `closing ${threadId}`
  }
  await open()
  await press('Offer', 'x')
  await press('Offer', 'd')
  expect(bridge.calls('completeThread')).toEqual([['Offer', '2026-08-18T06:00:00Z']])
  expect(shown()).toEqual(['Price', 'Visit'])
  bridge.answers.undoAction = () => {}
  await click('Undo all')
  expect(bridge.calls('undoAction')).toEqual([['closing Offer']])
})

const undo = () => press('Price', 'u')
const pause = () => settle(1000)

test.each([
  [
    'nothing of it is left, and one press too many does nothing',
    [undo, undo, undo, undo, pause, undo],
    ['closing Visit', 'closing Offer', 'snoozing Mail', 'judged Price'],
  ],
  ['the bar was dismissed', [undo, () => click('Dismiss'), pause, undo], ['closing Visit', 'judged Price']],
])('u takes back what was done here, one thread after the other, until %s', async (_, steps, undone) => {
  rows = [thread('Price', { actionId: 'judged Price' }), thread('Offer'), thread('Visit'), thread('Mail')]
  const leavesWith = (name: string) => (threadId: string) => {
    rows = rows.filter((each) => each.threadId !== threadId)
    return `${name} ${threadId}`
  }
  bridge.answers.snoozeThread = leavesWith('snoozing')
  bridge.answers.completeThread = leavesWith('closing')
  bridge.answers.undoAction = () => {}
  await open()
  await press('Mail', 's')
  await click('tomorrow')
  for (const subject of ['Offer', 'Visit']) await press(subject, 'x')
  fireEvent.click(screen.getAllByRole('button', { name: 'Done' })[0] as HTMLElement)
  await settle()
  for (const step of steps) await step()
  expect(bridge.calls('undoAction')).toEqual(undone.map((id) => [id]))
})

test('u takes back what the menu of a row has done, too', async () => {
  bridge.answers.completeThread = (threadId) => `closing ${threadId}`
  bridge.answers.undoAction = () => {}
  await open()
  for (const subject of ['Offer', 'Visit']) await press(subject, 'x')
  fireEvent.contextMenu(row('Visit'))
  fireEvent.click(screen.getByRole('menuitem', { name: 'Mark 2 threads done' }))
  await settle()
  await press('Price', 'd')
  await undo()
  expect(screen.getByText('2 changed')).toBeTruthy()
  for (const step of [undo, undo, pause, undo]) await step()
  const undone = ['closing Price', 'closing Visit', 'closing Offer', 'action Price']
  expect(bridge.calls('undoAction')).toEqual(undone.map((id) => [id]))
})

test('what rows and their menus have done is taken back from the last to the first, and each thing once', async () => {
  bridge.answers.completeThread = (threadId) => `closing ${threadId}`
  bridge.answers.markThreadUnread = (threadId) => `marking ${threadId}`
  rows = [...rows, thread('Lease')]
  bridge.answers.undoAction = () => {}
  await open()
  const choose = async (subject: string, item: RegExp) => {
    fireEvent.contextMenu(row(subject))
    fireEvent.click(screen.getByRole('menuitem', { name: item })) // its key follows the name
    await settle()
  }
  await choose('Offer', /^Mark done/)
  await press('Visit', 'd')
  await choose('Visit', /^Mark unread/)
  await choose('Price', /^Mark done/)
  await choose('Lease', /^Mark done/)
  fireEvent.click(within(screen.getByRole('group', { name: 'Action result' })).getByRole('button', { name: 'Undo' }))
  await settle()
  const notice = () => screen.queryByText(/^Marked 1 thread unread here/)
  await undo()
  expect(notice()).toBeTruthy()
  await undo()
  expect(notice()).toBeNull()
  for (const step of [undo, undo, undo, pause, undo]) await step()
  const undone = ['closing Lease', 'closing Price', 'marking Visit', 'closing Visit', 'closing Offer', 'action Price']
  expect(bridge.calls('undoAction')).toEqual(undone.map((id) => [id]))
})

test('what the palette has taken back is offered no more', async () => {
  bridge.answers.completeThread = (threadId) => `closing ${threadId}`
  bridge.answers.undoAction = () => {}
  await open()
  await press('Price', 'd')
  await press('Offer', 'd')
  await act(async () => tellViewsOfChange([], 'closing Offer'))
  expect(screen.queryByRole('button', { name: 'Undo all' })).toBeNull()
  await undo()
  expect(bridge.calls('undoAction')).toEqual([['closing Price']])
})

test('what was done here is read once, and what was done elsewhere is read too', async () => {
  bridge.answers.completeThread = () => `closing ${++actions}`
  const { navigate } = await open({ status: status() })
  const seen = async () => {
    await navigate({ status: status() })
    return bridge.calls('triageQueue').length
  }
  expect(await seen()).toBe(1)
  await press('Offer', 'd')
  expect(await seen()).toBe(2)
  actions++
  expect(await seen()).toBe(3)
})

test('a thread that was snoozed is back at midnight, also after a day on which nothing was done', async () => {
  vi.useFakeTimers({ now: new Date(2026, 7, 16, 23, 59, 30) })
  await open()
  rows = [...rows, thread('Lease')]
  await settle(60_000)
  expect(shown()).toContain('Lease')
})

test('what is done to one thread while others are ticked can be taken back at once', async () => {
  bridge.answers.completeThread = (threadId) => `closing ${threadId}`
  bridge.answers.undoAction = () => {}
  await open()
  await press('Offer', 'x')
  await press('Visit', 'd')
  expect(screen.getByText('1 done')).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Undo all' }), { detail: 2 }) // of a double click on what was there before
  expect(bridge.calls('undoAction')).toEqual([])
  await click('Undo all')
  expect(bridge.calls('undoAction')).toEqual([['closing Visit']])
  expect(screen.getByText('1 selected')).toBeTruthy()
})

test('from a bar that goes the focus comes to the queue, wherever it was before', async () => {
  bridge.answers.completeThread = (threadId) => {
    rows = rows.filter((each) => each.threadId !== threadId)
    return `closing ${threadId}`
  }
  await open()
  row('Offer').focus()
  await press('Offer', 'x')
  await press('Price', 'x')
  row('Offer').focus()
  screen.getByRole('button', { name: 'Write replies' }).focus()
  const [done] = screen.getAllByRole('button', { name: 'Done' }) // the bar comes before the rows
  done?.focus()
  fireEvent.click(done as HTMLElement)
  await settle()
  await settle()
  expect(document.activeElement).toBe(row('Visit'))
})

test.each([
  ['waits to be judged', { unreviewed: 5 }], // the Reviewer has failed, too fast to be seen at it
  ['has just been judged', { actionsToday: { total: 9, reversed: 0 } }],
])('an empty queue is not called clear for long while mail %s', async (_, news) => {
  rows = []
  const known = { ...status(), messageCount: 5, unreviewed: 0 }
  bridge.answers.storeStatus = () => known
  await open({ status: known })
  await settle(10_000)
  expect(onRefresh).not.toHaveBeenCalled()
  bridge.answers.storeStatus = () => ({ ...known, ...news })
  await settle(5000)
  expect(onRefresh).toHaveBeenCalledTimes(1)
})

test('a thread with new mail stays open, and the user hears why', async () => {
  const newMail = { isFromMe: false, receivedAt: '2026-08-18T06:01:00Z' } as ThreadMessageView
  bridge.answers.threadMessages = (threadId) => (threadId === 'Offer' ? [newMail] : [])
  bridge.answers.completeThread = (threadId) => (threadId === 'Visit' ? 'closing Visit' : null)
  const left = 'Left 1 thread open — new mail has come in, and shows here once it is judged'
  await open()
  await press('Price', 'd') // it was done already
  expect(screen.queryByRole('status')).toBeNull()
  await press('Offer', 'd')
  expect(screen.getByRole('status').textContent).toBe(left)
  expect(screen.queryByRole('button', { name: 'Undo all' })).toBeNull()
  for (const subject of ['Price', 'Offer', 'Visit']) await press(subject, 'x')
  fireEvent.click(screen.getAllByRole('button', { name: 'Done' })[0] as HTMLElement)
  await settle()
  expect(screen.getByText('1 closed')).toBeTruthy()
  expect(screen.getByRole('status').textContent).toBe(left)
})

test('a batch stops at the first refusal, and what was done before it can be undone, the newest first', async () => {
  bridge.answers.completeThread = (threadId) => {
    if (threadId === 'Visit') throw new Error('It is being sent.')
    return `closing ${threadId}`
  }
  bridge.answers.undoAction = () => {}
  await open()
  for (const subject of ['Price', 'Offer', 'Visit']) await press(subject, 'x')
  fireEvent.click(screen.getAllByRole('button', { name: 'Done' })[0] as HTMLElement) // the bar comes before the rows
  await settle()
  expect(screen.getByRole('alert').textContent).toBe('It is being sent.')
  expect(screen.getByText('3 selected')).toBeTruthy()
  await click('Clear')
  expect(screen.getByText('2 closed')).toBeTruthy()
  await click('Undo all')
  expect(bridge.calls('undoAction')).toEqual([['closing Offer'], ['closing Price']])
})

test.each([
  ['opens where nothing else is going on', async () => {}, 'Draft ready — opening it for review. Nothing was sent.'],
  ['waits while the user writes', () => press('Visit', 'w'), 'Draft ready for review. Nothing was sent.'],
  ['waits while the user works off other rows', () => press('Price', 'j'), 'Draft ready for review. Nothing was sent.'],
])('a finished reply %s', async (_what, goOn, said) => {
  const [asked] = [bridge.hold('draftReply')]
  await open()
  row('Price').focus()
  await press('Price', 'r')
  expect(row('Price').dataset.draftOverlay).toBe('true')
  await goOn()
  storeReply()
  asked[0]?.answer({
    drafted: 1,
    scanned: 1,
    skipped: 0,
    failed: 0,
    costCents: null,
    durationMs: 1,
    limitReached: false,
  })
  await settle()
  expect(row('Price').textContent).toContain(said)
  expect(replyBody()).toBe(said.includes('opening') ? 'Ten.' : undefined)
  await settle(5000)
  expect(row('Price').textContent).not.toContain('Draft ready')
})

test.each([
  ['its button', () => click('Open draft…')],
  ['a', () => press('Price', 'a')],
  ['r', () => press('Price', 'r')],
])('a draft is opened by %s, ready to be changed and sent', async (_way, ask) => {
  storeReply()
  await open()
  await ask()
  expect(replyBody()).toBe('Ten.')
})

test('the thread that the user had to leave is open again, each time', async () => {
  restoreUpdateThread({ view: 'triage', threadId: 'Offer' })
  await open()
  expect(screen.getByRole('dialog', { name: 'Offer' })).toBeTruthy()
  expect(rememberedUpdateView().threadId).toBe('Offer') // for the next time
  cleanup()

  bridge.answers.triageQueue = (tab) => (tab === 'all' ? rows : [])
  restoreUpdateThread({ view: 'triage', threadId: 'Offer' })
  await open({ focus: 'waiting' }) // it was opened on another tab
  expect(screen.getByRole('dialog', { name: 'Offer' })).toBeTruthy()
})

test('whoever has passed a mail on still answers that mail', async () => {
  rows = [thread('Offer', { latestMessageId: 'from Ana' })]
  bridge.answers.threadMessages = () => [threadMessage('from Ana'), threadMessage('to the lawyer', { isFromMe: true })]
  const created = bridge.hold('createComposeDraft')
  await open()
  await press('Offer', 'Enter')
  await click('Reply')
  expect(created[0]?.args).toMatchObject([{ threadId: 'Offer', sourceMessageId: 'from Ana' }])
})

test('a double click opens what a click opens', async () => {
  rows = [thread('Price')]
  await open()
  const doubleClick = (name: string) => {
    for (const detail of [1, 2]) fireEvent.click(screen.getByRole('button', { name }), { detail })
  }
  doubleClick('Snooze')
  doubleClick('AI feedback and undo')
  doubleClick('Wrong')
  expect(screen.getByRole('group', { name: 'Snooze' })).toBeTruthy()
  expect(screen.getByRole('textbox')).toBeTruthy()
})

test('a key that can do nothing says why', async () => {
  drafts = [draft('Price', 'reply'), draft('Price', 'nudge')]
  rows = [thread('Price'), thread('Offer', { actionId: undefined }), thread('Visit', { verdict: 'good' })]
  const drafter = { id: 'drafter', enabled: false } as NonNullable<TriageProps['agents']>[number]
  await open({ agents: [drafter] })
  const said = async (subject: string, key: string) => {
    await press(subject, key)
    return row(subject).querySelector('[role=alert]')?.textContent
  }
  expect(await said('Price', 'a')).toMatch(/^Two drafts on this thread go to different people/)
  expect(await said('Offer', 'a')).toMatch(/^No agent has a draft/)
  expect(await said('Offer', 'r')).toBe('The Drafter is turned off in Agents.')
  expect(await said('Offer', 'w')).toMatch(/^No agent action/)
  expect(await said('Visit', 'g')).toMatch(/already/)
  expect(screen.queryByRole('dialog')).toBeNull()
})

import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { BoardCardView, BoardColumnView, BoardPageOffsetsView, BoardStageView } from '#shared/views/board.ts'
import { quietSystem } from '../../testing/quiet-system.ts'
import { Board } from './Board.tsx'

const TITLES: Readonly<Record<BoardStageView, string>> = {
  needs_decision: 'Needs decision',
  drafted: 'Drafted, awaiting approval',
  waiting: 'Waiting on others',
  closed: 'Closed this week',
}
const STAGES = Object.keys(TITLES) as BoardStageView[]

let bridge: FakeBridge
/** The threads that each stage has in the store, and the time of the newest mail of those that got any since. */
let threads: Partial<Record<BoardStageView, string[]>>
let newMail: Record<string, string>

beforeEach(() => {
  threads = {}
  newMail = {}
  bridge = new FakeBridge({
    ...quietSystem(),
    routeCounts: () => ({ branches: [{ name: 'Lagos', threads: 3 }], vendors: [] }),
    setViewPrefs: (change) => ({ ...DEFAULT_VIEW_PREFS, ...change }),
    board: (limit, _route, offsets = {}) => STAGES.map((stage) => columnOf(stage, limit, offsets)),
    completeThread(id, newestShown = '') {
      if ((newMail[id] ?? '') > newestShown) return null
      threads = Object.fromEntries(STAGES.map((stage) => [stage, threads[stage]?.filter((other) => other !== id)]))
      return `closed ${id}`
    },
    undoAction: () => undefined,
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

const SHOWN = '2026-03-02T08:30:00.000Z'

function columnOf(stage: BoardStageView, limit = 25, offsets: BoardPageOffsetsView): BoardColumnView {
  const all = threads[stage] ?? []
  const from = offsets[stage] ?? 0
  return { stage, title: TITLES[stage], count: all.length, cards: all.slice(from, from + limit).map(cardOf) }
}

function cardOf(threadId: string): BoardCardView {
  const lastMessageAt = newMail[threadId] ?? SHOWN
  const nothing = { party: null, detail: null, amountCents: null, isDeadline: false, safety: false }
  return { ...nothing, threadId, title: threadId, at: lastMessageAt, lastMessageAt, actionId: `judged ${threadId}` }
}

const numbered = (count: number) => Array.from({ length: count }, (_, place) => `Plan ${place + 1}`)
const column = (stage: BoardStageView) => within(screen.getByRole('region', { name: TITLES[stage] }))
const cards = (stage: BoardStageView) =>
  column(stage)
    .queryAllByRole('article')
    .map((card) => card.querySelector('.board-card__title')?.textContent)
const button = (stage: BoardStageView, name: string) => column(stage).getByRole('button', { name })
const close = (title: string) => {
  const card = screen.getByRole('button', { name: title }).closest('article') as HTMLElement
  fireEvent.click(within(card).getByRole('button', { name: 'Close' }))
}
const show = async () => {
  render(<Board agents={[]} onRefresh={() => {}} />)
  await screen.findByRole('region', { name: TITLES.closed })
}
const asked = () => bridge.calls('board').map(([, route, offsets]) => [route, offsets])

test('a column whose last page has gone shows the one before, and never one without cards', async () => {
  threads = { waiting: numbered(11) }
  await show()
  expect(screen.getByText('11 cards · 10 visible · from what the agents read in your mail')).toBeTruthy()
  fireEvent.click(button('waiting', 'Next'))
  await column('waiting').findByText('11–11 of 11')
  expect(cards('waiting')).toEqual(['Plan 11'])
  expect(button('waiting', 'Next').ariaDisabled).toBe('true')

  const reads = bridge.hold('board')
  close('Plan 11')
  await expect.poll(() => reads.length).toBe(1)
  await act(async () => reads[0].answer([columnOf('waiting', 10, { waiting: 10 })]))
  expect(cards('waiting')).toEqual(['Plan 11'])
  await expect.poll(() => reads.length).toBe(2)
  expect(reads[1].args[2]).toEqual({ waiting: 0 })
  await act(async () => reads[1].answer([columnOf('waiting', 10, {})]))
  expect(cards('waiting')).toEqual(numbered(10))
  expect(screen.queryByRole('navigation')).toBeNull()
})

test('pages turn as often as they are pressed, and another label begins on the first ones', async () => {
  threads = { drafted: numbered(35), waiting: numbered(25) }
  await show()
  for (let press = 1; press <= 5; press++) fireEvent.click(button('drafted', 'Next'))
  await column('drafted').findByText('31–35 of 35')
  expect(cards('waiting')).toEqual(numbered(10))
  fireEvent.click(screen.getByRole('button', { name: /Filter by label/ }))
  fireEvent.click(screen.getByRole('button', { name: 'Lagos 3' }))
  await column('drafted').findByText('1–10 of 35')
  expect(asked().slice(-1)).toEqual([['branch:Lagos', {}]])
  expect(asked().filter(([route]) => route === 'branch:Lagos')).toHaveLength(1)
})

test('two cards are closed at once, each by one press, and the last one can be opened again', async () => {
  threads = { needs_decision: numbered(3) }
  await show()
  const closings = bridge.hold('completeThread')
  close('Plan 1')
  close('Plan 2')
  fireEvent.click(screen.getAllByRole('button', { name: 'Closing…' })[0])
  expect(closings.map(({ args }) => args)).toEqual([
    ['Plan 1', SHOWN],
    ['Plan 2', SHOWN],
  ])
  threads = { needs_decision: ['Plan 2', 'Plan 3'] }
  closings[0].answer('a1')
  await screen.findByText('Closed “Plan 1”.')
  closings[1].fail('The local store is not open.')
  await screen.findByText('The local store is not open.')
  await expect.poll(() => cards('needs_decision')).toEqual(['Plan 2', 'Plan 3'])

  fireEvent.click(screen.getByRole('button', { name: 'Undo' }))
  await expect.poll(() => screen.queryByText('Closed “Plan 1”.')).toBeNull()
  expect(bridge.calls('undoAction')).toEqual([['a1']])
  expect(screen.queryByRole('alert')).toBeNull()
})

test('nobody closes mail that the card did not show, and the user hears why it stays', async () => {
  threads = { drafted: ['Racks'] }
  await show()
  newMail = { Racks: '2026-03-02T09:00:00.000Z' }
  close('Racks')
  await screen.findByText('Not closed: new mail has come in on “Racks”.')
  expect(cards('drafted')).toEqual(['Racks'])
  fireEvent.contextMenu(screen.getByRole('article'))
  fireEvent.click(screen.getByRole('menuitem', { name: /^Mark done/ }))
  await expect.poll(() => cards('drafted')).toEqual([])
  expect(bridge.calls('completeThread').at(-1)).toEqual(['Racks', newMail.Racks])
})

test.each<[Partial<BoardCardView>, string]>([
  [{ at: '2026-03-01', isDeadline: true }, 'due Mar 1'],
  [{ at: 'before 1 September', isDeadline: true, lastMessageAt: '2026-03-02T12:00' }, 'Mar 2'],
  [{ at: null, lastMessageAt: null }, '—'],
])('the date of a card with %j', async (card, date) => {
  vi.useFakeTimers({ now: new Date(2026, 3, 1), toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  threads = { waiting: ['Racks'] }
  bridge.answers.board = () => [{ ...columnOf('waiting', 10, {}), cards: [{ ...cardOf('Racks'), ...card }] }]
  render(<Board agents={[]} onRefresh={() => {}} />)
  expect((await screen.findByRole('contentinfo')).textContent).toBe(date)
})

test('a window that stays open shows the new day by itself', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 2, 23, 58) })
  onTestFinished(() => void vi.useRealTimers())
  bridge.answers.board = () => [
    { ...columnOf('waiting', 10, {}), cards: [{ ...cardOf('Racks'), at: '2026-03-02', isDeadline: true }] },
  ]
  render(<Board agents={[]} onRefresh={() => {}} />)
  const deadline = async (ms: number) => {
    await act(() => vi.advanceTimersByTimeAsync(ms))
    const { textContent, dataset } = screen.getByText(/^due/)
    return [textContent, dataset.tone]
  }
  expect(await deadline(0)).toEqual(['due today', 'waiting'])
  const reads = bridge.calls('board').length
  expect(await deadline(180_000)).toEqual(['due Mar 2', 'decision'])
  expect(bridge.calls('board').length).toBe(reads + 1)
})

test('on a closed card there is nothing to close, and nothing of an agent to undo', async () => {
  threads = { waiting: ['Racks'], closed: ['Lease'] }
  await show()
  const undo = (stage: BoardStageView) => {
    fireEvent.click(button(stage, `More actions for ${threads[stage]}`))
    return screen.queryByRole('menuitem', { name: /^Undo/ }) !== null
  }
  expect([undo('waiting'), undo('closed')]).toEqual([true, false])
  expect(column('closed').queryByRole('button', { name: 'Close' })).toBeNull()
})

test('what was read stays when the next read fails, and can be asked for again', async () => {
  threads = { waiting: ['Racks'] }
  const reads = bridge.hold('board')
  render(<Board agents={[]} onRefresh={() => {}} />)
  await expect.poll(() => reads.length).toBe(1)
  expect(screen.getByText('reading the store…')).toBeTruthy()
  reads[0].fail('The local store is not open.')
  await screen.findByText('could not read the store')
  const retry = async () => fireEvent.click(await screen.findByRole('button', { name: 'Retry loading Board' }))
  await retry()
  await act(async () => reads[1].answer([columnOf('waiting', 10, {})]))
  expect(screen.queryByRole('alert')).toBeNull()
  close('Racks')
  await expect.poll(() => reads.length).toBe(3)
  reads[2].fail('The local store is not open.')
  await screen.findByRole('alert')
  expect(cards('waiting')).toEqual(['Racks'])
})

import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { DraftPill, type DraftPillProps } from './DraftPill.tsx'
import { drainedFraction } from './drained-fraction.ts'
import { FeedbackNote } from './FeedbackNote.tsx'
import { SenderTile } from './SenderTile.tsx'
import { UrgencyMeter } from './UrgencyMeter.tsx'

const meter = () => {
  const element = screen.getByRole('meter')
  const lit = [...element.querySelectorAll('span')].filter(({ style }) => style.background === 'red').length
  return [element.getAttribute('aria-valuenow'), element.getAttribute('aria-valuetext'), lit]
}

test.each([
  [93, ['93', 'Urgency 93 of 100', 5]],
  [0, ['0', 'Urgency 0 of 100', 0]],
  [20, ['20', 'Urgency 20 of 100', 1]],
  [21, ['21', 'Urgency 21 of 100', 2]],
  [150, ['100', 'Urgency 100 of 100', 5]],
  [-5, ['0', 'Urgency 0 of 100', 0]],
])('a score of %i lights its segments', (score, shown) => {
  render(<UrgencyMeter tone="red" score={score} />)
  expect(meter()).toEqual(shown)
})

test('a deadline drains a bar, and none without a beginning', () => {
  const times = { to: '2026-08-19T18:00:00Z', now: new Date('2026-08-19T11:00:00Z') }
  const { rerender, container } = render(<UrgencyMeter tone="red" from="2026-08-19T10:00:00Z" {...times} />)
  expect(meter()).toEqual(['13', '13% of the time before this is due has passed', 1])
  expect(container.querySelector<HTMLElement>('.urgency-meter__drained')?.style.width).toBe('12.5%')
  rerender(<UrgencyMeter tone="red" from={undefined} {...times} />)
  expect(container.innerHTML).toBe('')
})

test.each([
  ['2026-08-19T10:00Z', '2026-08-19T12:00Z', 0.5],
  ['2026-08-19T11:30Z', '2026-08-19T12:00Z', 0],
  ['2026-08-18T10:00Z', '2026-08-19', 1],
  ['2026-08-19T12:00Z', '2026-08-19T12:00Z', null],
  ['2026-08-19T13:00Z', '2026-08-19T12:00Z', null],
  ['2026-08-19T10:00Z', 'soon', null],
])('from %s to %s it is %s over', (from, to, fraction) => {
  expect(drainedFraction(from, to, new Date('2026-08-19T11:00:00Z'))).toBe(fraction)
})

test.each<[Partial<DraftPillProps>, string, string]>([
  [{}, 'draft ready', 'accent'],
  [{ edited: true, state: 'editing' }, 'edited', 'waiting'],
  [{ state: 'approved' }, 'approved', 'accent'],
  [{ kind: 'nudge' }, 'nudge queued', 'waiting'],
  [{ kind: 'nudge', state: 'approved', edited: true }, 'nudge approved', 'waiting'],
  [{ state: 'approved', stale: true }, 'needs another look', 'waiting'],
])('a draft with %j says "%s"', (given, label, tone) => {
  render(<DraftPill kind="reply" state="pending" edited={false} {...given} />)
  expect(screen.getByText(label).dataset.tone).toBe(tone)
})

test('a sender without a name shows the address, and one without both says so', () => {
  const { container, rerender } = render(<SenderTile name="  " address="ana@kestrel.example" inline />)
  expect(container.textContent).toBe('AKana@kestrel.example·kestrel.example')
  rerender(<SenderTile name={undefined} address={undefined} />)
  expect(container.textContent).toBe('US(unknown sender)')
})

test('a note becomes a rule when it says something, and the words go with it as they were typed', () => {
  const onSubmit = vi.fn()
  const { rerender } = render(<FeedbackNote saving={false} disabled={false} onSubmit={onSubmit} onCancel={() => {}} />)
  const effect = () => screen.queryByText('counts against its accuracy · writes no rule') !== null
  const field = screen.getByRole('textbox')
  expect(document.activeElement).toBe(field)
  fireEvent.change(field, { target: { value: '  ' } })
  expect([screen.getByRole('button', { name: 'Mark wrong, no rule' }), effect()]).toEqual([expect.anything(), true])
  fireEvent.change(field, { target: { value: ' Never for me. ' } })
  expect(effect()).toBe(false)
  fireEvent.click(screen.getByRole('button', { name: 'Save rule' }))
  expect(onSubmit).toHaveBeenCalledWith(' Never for me. ')

  rerender(<FeedbackNote saving disabled becomesRule={false} onSubmit={onSubmit} onCancel={() => {}} />)
  expect(effect()).toBe(true)
  fireEvent.click(screen.getByRole('button', { name: 'Saving…' }))
  expect(onSubmit).toHaveBeenCalledTimes(1)
})

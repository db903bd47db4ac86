/*
 * Draws the notice for one update state at a time and compares what is seen with what a screen
 * reader is given. The first table covers states that call for the notice, with and without a
 * failed action; the second covers those where nothing at all may be drawn.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { UpdateState } from '#shared/views/updates.ts'
import { UpdateNotice } from './UpdateNotice.tsx'

afterEach(cleanup)

const version = '0.2.1'
const coming = { phase: 'downloading', version } as const
const NO_ANSWER = 'Could not download the update: No answer.'

// The columns are state, error of the last action, visible label and spoken description. 42.9 is
// cut to 42, not rounded to 43. In the case with both flags, cancelling wins over stalled. The
// last four show the three sources of a failure: the installation, the user's action and the
// phase.
test.each<[UpdateState, string, string, string]>([
  [{ phase: 'available', version }, '', 'Update 0.2.1', 'TolvaneMail 0.2.1 update available'],
  [{ ...coming, percent: 42.9 }, '', 'Downloading · 42%', 'Downloading TolvaneMail 0.2.1, 42% complete'],
  [{ ...coming, percent: Number.NaN }, '', 'Preparing update…', 'Preparing TolvaneMail 0.2.1 download'],
  [{ ...coming, percent: 100 }, '', 'Finishing update…', 'Downloading TolvaneMail 0.2.1, 100% complete'],
  [
    { ...coming, percent: 0, stalled: true },
    '',
    'Update taking longer',
    'TolvaneMail 0.2.1 update is taking longer than usual',
  ],
  [
    { ...coming, percent: 9, stalled: true, cancelling: true },
    '',
    'Cancelling download…',
    'Cancelling the update download',
  ],
  [{ phase: 'ready', version }, '', 'Update 0.2.1 ready', 'TolvaneMail 0.2.1 is ready to install'],
  [{ phase: 'ready', version, installError: 'Closed.' }, '', 'Update failed', 'Update failed'],
  [{ phase: 'available', version }, NO_ANSWER, 'Update failed', 'Update failed'],
  [{ phase: 'error', message: 'No answer.' }, NO_ANSWER, 'Update failed', 'Update failed'],
])('%j with %j reads "%s"', (update, error, label, description) => {
  const onViewDetails = vi.fn()
  render(<UpdateNotice update={update} error={error} onViewDetails={onViewDetails} />)
  const notice = screen.getByRole('button', { name: `${description}. Open software updates` })
  expect(notice.textContent).toBe(label)
  // Without an error there must be no alert, which the fallback turns into the same ''.
  expect(screen.queryByRole('alert')?.textContent ?? '').toBe(error)
  fireEvent.click(notice)
  expect(onViewDetails).toHaveBeenCalledOnce()
})

// The error phase is here because error is '': the same phase with an error is drawn in the table
// above.
test.each<UpdateState | undefined>([
  undefined,
  { phase: 'idle' },
  { phase: 'checking' },
  { phase: 'current' },
  { phase: 'unsupported' },
  { phase: 'error', message: 'A check that nobody asked for has failed.' },
])('%j needs nobody', (update) => {
  const { container } = render(<UpdateNotice update={update} error="" onViewDetails={() => {}} />)
  expect(container.childElementCount).toBe(0)
})

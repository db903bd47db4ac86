import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { UpdateState } from '#shared/views/updates.ts'
import { SoftwareUpdate } from './SoftwareUpdate.tsx'
import type { UpdateRequest } from './update-standing.ts'

const events = { onCheck: vi.fn(), onDownload: vi.fn(), onCancel: vi.fn(), onInstall: vi.fn() }
const version = '0.2.6'
const coming = { phase: 'downloading', version } as const
const measured = { transferred: 42, total: 100, bytesPerSecond: 1, secondsRemaining: 120 }

afterEach(() => {
  cleanup()
  vi.clearAllMocks()
})

const panel = (update: UpdateState, request: Partial<UpdateRequest> = {}) => (
  <SoftwareUpdate
    {...events}
    update={update}
    installedVersion="0.2.5"
    {...{ error: '', installing: false, preparingRestart: false, ...request }}
  />
)
const title = () => screen.getByRole('heading', { level: 3 }).textContent
/** Those that can't be pressed now stand in brackets. */
const buttons = () =>
  screen
    .getAllByRole('button')
    .map(({ ariaDisabled, textContent }) => (ariaDisabled ? `(${textContent})` : textContent))

test.each<[UpdateState, Partial<UpdateRequest>, string, string[]]>([
  [{ phase: 'idle' }, {}, 'Keep TolvaneMail up to date', ['Check for updates']],
  [{ phase: 'checking' }, {}, 'Checking for updates', ['(Checking…)']],
  [{ phase: 'unsupported' }, {}, 'Updates aren’t available in this build', ['Check for updates']],
  [{ phase: 'available', version }, {}, 'A fresh version is ready', ['Download 0.2.6']],
  [{ phase: 'available', version }, { error: 'No answer.' }, 'The download couldn’t start', ['Download 0.2.6']],
  [{ ...coming, percent: 0 }, {}, 'Preparing your download', ['(Downloading…)', 'Cancel download']],
  [{ ...coming, percent: 100 }, {}, 'Finishing your download', ['(Downloading…)', 'Cancel download']],
  [{ ...coming, percent: 42, cancelling: true }, {}, 'Cancelling your download', ['(Downloading…)', '(Cancelling…)']],
  [{ phase: 'ready', version }, {}, 'Ready when you are', ['Restart and install']],
  [{ phase: 'ready', version }, { preparingRestart: true }, 'Getting ready to restart', ['(Saving drafts…)']],
  [{ phase: 'ready', version }, { installing: true }, 'Restarting TolvaneMail…', ['(Restarting…)']],
  [{ phase: 'ready', version, installError: 'Closed.' }, {}, 'The update couldn’t install', ['Restart and install']],
])('%j with %j reads "%s"', (update, request, words, offered) => {
  render(panel(update, request))
  expect([title(), buttons()]).toEqual([words, offered])
})

test('a download shows what was measured, and nothing while it stands still', () => {
  const { rerender } = render(panel({ ...coming, percent: 0 }))
  const bar = screen.getByRole('progressbar')
  expect(bar.ariaValueNow).toBeNull()
  rerender(panel({ ...coming, percent: 99.9, ...measured }))
  expect(bar.ariaValueNow).toBe('99')
  expect(screen.getByText('About 2 minutes left')).toBeTruthy()
  rerender(panel({ ...coming, percent: 42, ...measured, stalled: true }))
  expect(title()).toBe('Waiting for download progress')
  expect(screen.queryByText(/left$|\/s$/)).toBeNull()
})

test('a failure is told once, beside the way out', () => {
  const message = 'Could not download: Network unavailable'
  render(panel({ phase: 'error', message: 'Network unavailable' }, { error: message }))
  expect(screen.getAllByText(/Network unavailable/).map(({ textContent }) => textContent)).toEqual([message])
  expect(buttons()).toEqual(['Check for updates'])
})

test('the publisher’s words are text, whatever they hold', () => {
  const { rerender } = render(panel({ phase: 'available', version, release: { title: '', notes: '<b>Bold</b>' } }))
  expect(screen.getByText('<b>Bold</b>')).toBeTruthy()
  expect(screen.getByLabelText('Installed 0.2.5, available 0.2.6')).toBeTruthy()
  rerender(panel({ phase: 'available', version }))
  expect(screen.getByText('Release notes weren’t included with this update.')).toBeTruthy()
})

test('a double click on the download doesn’t restart when the version was there at once', () => {
  const { rerender } = render(panel({ phase: 'available', version }))
  fireEvent.click(screen.getByRole('button', { name: 'Download 0.2.6' }), { detail: 1 })
  rerender(panel({ phase: 'ready', version }))
  fireEvent.click(screen.getByRole('button', { name: 'Restart and install' }), { detail: 2 })
  expect(events.onDownload).toHaveBeenCalledOnce()
  expect(events.onInstall).not.toHaveBeenCalled()
})

test('whoever cancels by keys finds the button that begins again', () => {
  const { rerender } = render(panel({ ...coming, percent: 42 }))
  const cancel = screen.getByRole('button', { name: 'Cancel download' })
  act(() => cancel.focus())
  fireEvent.click(cancel)
  expect(events.onCancel).toHaveBeenCalledOnce()
  rerender(panel({ phase: 'available', version, cancelled: true }))
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Download 0.2.6' }))
})

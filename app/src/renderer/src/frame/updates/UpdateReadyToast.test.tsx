/*
 * Takes the toast through pairs of update states on a fake clock and checks when it can be seen.
 * The toast reacts to the change from one state to the next, so `follow` renders a first state and
 * hands back a function that rerenders the same toast with a later one. Time moves only through
 * `pass`, which makes the nine seconds exact to the millisecond.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateState } from '#shared/views/updates.ts'
import { UpdateReadyToast } from './UpdateReadyToast.tsx'

const onView = vi.fn()
const coming: UpdateState = { phase: 'downloading', version: '0.3.0', percent: 99 }
const ready: UpdateState = { phase: 'ready', version: '0.3.0' }

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // Unmounts while the timers are still fake, so that a countdown still running is cleared on the
  // clock where it was set.
  cleanup()
  vi.useRealTimers()
})

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
/**
 * A toast that has gone stays in the document as `aria-hidden`, and role queries leave such
 * elements out. The check therefore covers both a hidden toast and one never rendered.
 */
const isShown = () => screen.queryByRole('complementary', { name: 'Update notification' }) !== null

function follow(first: UpdateState) {
  const toast = (update: UpdateState, detailsOpen = false) => (
    <UpdateReadyToast update={update} detailsOpen={detailsOpen} onView={onView} />
  )
  const { rerender } = render(toast(first))
  return (update: UpdateState, detailsOpen?: boolean) => rerender(toast(update, detailsOpen))
}

test('a finished download is told once, for nine seconds', async () => {
  const become = follow(coming)
  become(ready)
  expect(screen.getByRole('status').textContent).toBe('Update readyTolvaneMail 0.3.0 is ready to install.')
  await pass(8999)
  // A new object with the same content runs the effect again, but the state before it was already
  // `ready`. The countdown neither restarts nor stops: 8999 + 1 ms ends it.
  become({ ...ready })
  expect(isShown()).toBe(true)
  await pass(1)
  expect(isShown()).toBe(false)
})

test('it stays for whoever points at it or has the focus in it', async () => {
  follow(coming)(ready)
  const toast = screen.getByRole('complementary')
  fireEvent.pointerEnter(toast)
  await pass(20_000)
  fireEvent.pointerLeave(toast)
  // Leaving starts a full new countdown, so one millisecond of it is left when the focus moves in
  // and pauses it.
  await pass(8999)
  expect(isShown()).toBe(true)
  const view = screen.getByRole('button', { name: 'View update' })
  act(() => view.focus())
  await pass(20_000)
  expect(isShown()).toBe(true)
  fireEvent.click(view)
  expect(onView).toHaveBeenCalledOnce()
  expect(isShown()).toBe(false)
})

test.each<[string, UpdateState, UpdateState, boolean]>([
  ['was ready before the window looked', ready, { ...ready }, false],
  ['is of another version', { ...coming, version: '0.2.9' }, ready, false],
  ['finishes while the user looks at its details', coming, ready, true],
])('a download that %s is not told', (_, before, after, detailsOpen) => {
  follow(before)(after, detailsOpen)
  expect(isShown()).toBe(false)
})

test.each<[string, UpdateState, boolean]>([
  ['the details open', ready, true],
  ['the installer starts', { ...ready, installing: true }, false],
])('it goes when %s', (_, update, detailsOpen) => {
  const become = follow(coming)
  become(ready)
  expect(isShown()).toBe(true)
  become(update, detailsOpen)
  expect(isShown()).toBe(false)
})

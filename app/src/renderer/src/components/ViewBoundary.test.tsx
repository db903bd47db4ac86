/*
 * Drives the boundary with a child that throws on demand, through a failed retry, a good one and
 * changes of view. The failure message and the log lines show what the boundary caught.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import { ViewBoundary } from './ViewBoundary.tsx'

/**
 * Read at each draw, so a test can mend the board between two retries without rendering another
 * element.
 */
let isBroken = true

function Board() {
  if (isBroken) throw new Error('Broken message shape')
  return <p>Board</p>
}

beforeEach(() => {
  isBroken = true
  vi.spyOn(console, 'error').mockReturnValue()
  // Vitest runs a function returned from `beforeEach` as the cleanup after the test.
  return () => vi.restoreAllMocks()
})

test('a broken view says why, and draws again when asked once it can', () => {
  render(
    <ViewBoundary resetKey="board">
      <Board />
    </ViewBoundary>,
  )
  const retry = () => fireEvent.click(screen.getByRole('button', { name: 'Retry this view' }))
  retry()
  expect(screen.getByRole('alert').textContent).toContain('Broken message shape')
  // React may report the error through `console.error` as well, so only the boundary's own lines
  // count: one for the first draw, one for the failed retry.
  const lines = vi.mocked(console.error).mock.calls.filter(([start]) => start === '[view] render failed:')
  expect(lines).toHaveLength(2)
  isBroken = false
  retry()
  expect(screen.getByText('Board')).toBeTruthy()
})

test('another view is not touched by the failure, and may fail itself', () => {
  const show = (key: string, view: React.ReactNode) => <ViewBoundary resetKey={key}>{view}</ViewBoundary>
  const { rerender } = render(show('board', <Board />))
  rerender(show('tasks', <p>Tasks</p>))
  expect(screen.getByText('Tasks')).toBeTruthy()
  rerender(show('board', <Board />))
  expect(screen.getByRole('alert')).toBeTruthy()
})

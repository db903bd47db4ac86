/*
 * Checks that startTaskUndo lets one reversal run at a time and frees the flight however that
 * reversal ends. Each test passes in its own flight and a fake reverse.
 */
import { expect, test } from 'vitest'
import { startTaskUndo, type TaskUndoFlight, type TaskUndoState } from './task-undo.ts'

const MOVED: TaskUndoState = { actionId: 'a1', what: 'Moved “Call Ana”' }

test('a second press does nothing, and when the first has ended the next one counts', async () => {
  const flight: TaskUndoFlight = { current: null }
  const reversed: string[] = []
  // Left open by hand, so the second press comes while the first is in flight.
  const reversal = Promise.withResolvers<void>()
  const reverse = (actionId: string) => {
    reversed.push(actionId)
    return reversal.promise
  }
  const first = startTaskUndo(MOVED, flight, reverse)
  expect(startTaskUndo({ ...MOVED, actionId: 'a2' }, flight, reverse)).toEqual({ started: false })
  reversal.resolve()
  // If the first had not started, this would compare false and fail.
  expect(first.started && (await first.resolution)).toEqual({ undo: null, error: null, changed: true })
  expect(reversed).toEqual(['a1'])
  expect(startTaskUndo(MOVED, flight, reverse).started).toBe(true)
})

test('a reversal that failed stays on offer, with the reason', async () => {
  const flight: TaskUndoFlight = { current: null }
  // It throws at once instead of rejecting, and the attempt must still count as started and end in
  // a resolution.
  const attempt = startTaskUndo(MOVED, flight, () => {
    throw new Error("Error invoking remote method 'tolvane:undo-action': Error: No such action: a1")
  })
  const resolution = attempt.started ? await attempt.resolution : null
  expect(resolution).toEqual({ undo: MOVED, error: 'No such action: a1', changed: false })
  expect(resolution?.undo).toBe(MOVED)
  expect(flight.current).toBeNull()
})

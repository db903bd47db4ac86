/*
 * Runs the return to work and the news together, as the news may open only once it is certain that
 * no place is being restored. Each `start` mounts the hooks afresh, and what one start leaves for
 * the next goes through storage and the resume module.
 */
import { act, renderHook } from '@testing-library/react'
import { beforeEach, expect, test, vi } from 'vitest'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import { CONNECTED } from '../../testing/quiet-system.ts'
import type { Navigation } from '../navigation/use-navigation.ts'
import { saveUpdateResume } from './resume-record.ts'
import { useReturnToWork } from './use-return-to-work.ts'
import { useWhatsNew } from './use-whats-new.ts'

const navigate = vi.fn()
const navigation = { view: 'triage', triageFocus: 'waiting', navigate } as unknown as Navigation

beforeEach(() => {
  localStorage.clear()
  navigate.mockClear()
})

/** What the main window of that version shows of its news. It knows the version first, and then the mailbox. */
function start(version: string, connection: ConnectionStatus = CONNECTED) {
  // The news wait for exactly false. While the mailbox is unknown the answer is undefined, which
  // holds them back too.
  const { result, rerender } = renderHook(
    (known: ConnectionStatus | undefined) =>
      useWhatsNew(version, useReturnToWork(version, known, navigation) === false),
    { initialProps: undefined as ConnectionStatus | undefined },
  )
  expect(result.current.notes).toBeUndefined() // nothing flashes up over what may come back
  rerender(connection)
  return result
}

test('after an update the user is back at work, and no news lie over it', () => {
  // Needed only so that the hook remembers the current view, which the next line then saves.
  start('0.2.7')
  saveUpdateResume('0.2.9', 'ana@example.com')
  expect(start('0.2.9').current.notes).toBeUndefined()
  expect(navigate.mock.calls).toEqual([['triage', 'waiting']])
})

test('the news of a version open by themselves until they have been closed', () => {
  // Without an account there is nothing to restore, so the answer is false at once.
  const first = start('0.2.9', { ...CONNECTED, account: undefined })
  expect(first.current.notes?.version).toBe('0.2.9')
  act(() => first.current.close())
  expect(first.current.notes).toBeUndefined()
  act(() => first.current.open())
  expect(first.current.notes?.version).toBe('0.2.9')
  // Closing counts for that version alone: 0.2.9 stays quiet, 0.2.7 still opens.
  expect(start('0.2.9').current.notes).toBeUndefined()
  expect(start('0.2.7').current.notes?.version).toBe('0.2.7')
})

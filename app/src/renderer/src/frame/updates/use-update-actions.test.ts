import { act, renderHook } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UpdateState } from '#shared/views/updates.ts'
import { useUpdateActions } from './use-update-actions.ts'

let fake: FakeBridge
/** What the background process would say now. */
let truth: UpdateState

beforeEach(() => {
  vi.useFakeTimers()
  fake = new FakeBridge({ updateStatus: () => truth })
  vi.stubGlobal('tolvane', fake.tolvane)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))

function frameWith(first: UpdateState) {
  truth = first
  const { result } = renderHook(() => {
    const [update, setUpdate] = useState(first)
    return { update, ...useUpdateActions(update, setUpdate) }
  })
  return result
}

test('a download shows at once, goes on, and ends with its answer', async () => {
  const frame = frameWith({ phase: 'available', version: '0.3.0' })
  const downloads = fake.hold('downloadUpdate')
  act(() => void frame.current.download())
  expect(frame.current.update).toEqual({ phase: 'downloading', version: '0.3.0', percent: 0 })
  act(() => void frame.current.download())
  truth = { phase: 'downloading', version: '0.3.0', percent: 40 }
  await pass(500)
  expect(frame.current.update).toMatchObject({ percent: 40 })

  const late = fake.hold('updateStatus')
  await pass(500)
  downloads[0]?.answer({ phase: 'ready', version: '0.3.0' })
  await pass(0)
  late[0]?.answer(truth)
  await pass(5000)
  expect(frame.current.update).toEqual({ phase: 'ready', version: '0.3.0' })
  expect(downloads).toHaveLength(1)
  expect(late).toHaveLength(1)
})

test.each([
  ['was answered with a failure', () => ({ phase: 'error', message: 'Disk full.' }) as const, { phase: 'error' }],
  ['was refused', () => Promise.reject(new Error('Disk full.')), { phase: 'available' }],
])('a download that %s says why', async (_, downloadUpdate, left) => {
  const frame = frameWith({ phase: 'available', version: '0.3.0' })
  fake.answers.downloadUpdate = downloadUpdate
  await act(() => frame.current.download())
  expect(frame.current.failure).toBe('Could not download the update: Disk full.')
  expect(frame.current.update).toMatchObject(left)
})

test('a download that can’t be cancelled goes on', async () => {
  const frame = frameWith({ phase: 'downloading', version: '0.3.0', percent: 40 })
  const cancels = fake.hold('cancelUpdateDownload')
  act(() => void frame.current.cancel())
  expect(frame.current.update).toMatchObject({ cancelling: true })
  cancels[0]?.fail('No.')
  await pass(0)
  expect(frame.current.failure).toBe('Could not cancel the download. Try again.')
  expect(frame.current.update).toEqual(truth)
  truth = { phase: 'ready', version: '0.3.0' }
  await pass(500)
  expect(frame.current).toMatchObject({ update: truth, failure: '' })
})

test('a download that an earlier window has begun is followed to its end', async () => {
  const frame = frameWith({ phase: 'downloading', version: '0.3.0', percent: 40 })
  truth = { phase: 'downloading', version: '0.3.0', percent: 70 }
  await pass(500)
  expect(frame.current.update).toEqual(truth)
  truth = { phase: 'error', message: 'Disk full.' }
  await pass(500)
  expect(frame.current.failure).toBe('Could not download the update: Disk full.')
})

test('a refused install can be tried again', async () => {
  const frame = frameWith({ phase: 'ready', version: '0.3.0', installError: 'Earlier' })
  const installs = fake.hold('installUpdate')
  act(() => void frame.current.install())
  expect(frame.current).toMatchObject({ isPreparing: true, update: { phase: 'ready', version: '0.3.0' } })
  act(() => void frame.current.install())
  installs[0]?.fail('Mail is queued or sending.')
  await pass(0)
  expect(frame.current).toMatchObject({
    isPreparing: false,
    isInstalling: false,
    failure: 'Could not install the update: Mail is queued or sending.',
  })
  act(() => void frame.current.install())
  expect(installs).toHaveLength(2)
})

test('an accepted install is watched until it fails, over the silence of a process that quits', async () => {
  const frame = frameWith({ phase: 'ready', version: '0.3.0' })
  fake.answers.installUpdate = () => {}
  truth = { phase: 'ready', version: '0.3.0', installing: true }
  await act(() => frame.current.install())
  await pass(500)
  expect(frame.current).toMatchObject({ isInstalling: true, update: truth })
  fake.answers.updateStatus = () => Promise.reject(new Error('gone'))
  await pass(1000)
  expect(frame.current.failure).toBe('')
  fake.answers.updateStatus = () => ({ phase: 'ready', version: '0.3.0', installError: 'The installer was closed.' })
  await pass(500)
  expect(frame.current).toMatchObject({
    isInstalling: false,
    failure: 'Could not install the update: The installer was closed.',
  })
  const asked = fake.calls('updateStatus').length
  await pass(2000)
  expect(fake.calls('updateStatus')).toHaveLength(asked)
})

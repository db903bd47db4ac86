import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useAction } from './use-action.ts'

test('a double click acts once, and a failure can be tried again', async () => {
  const { result } = renderHook(() => useAction<'close'>())
  const first = Promise.withResolvers<void>()
  const work = vi.fn(() => first.promise)
  act(() => {
    result.current.run('close', work)
    result.current.run('close', work)
  })
  expect(result.current.running).toBe('close')
  await act(async () => first.reject(new Error('This thread is gone.')))
  expect(work).toHaveBeenCalledOnce()
  expect(result.current).toMatchObject({ running: null, failure: 'This thread is gone.' })
  await act(() => result.current.run('close', async () => {}))
  expect(result.current.failure).toBe('')
})

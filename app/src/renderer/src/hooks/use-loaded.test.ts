import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useLoaded } from './use-loaded.ts'

interface Props {
  readonly subject: string | null
  readonly again?: number
}

/** The hook with a background process that answers when the test says so. */
function setUp(initialProps: Props) {
  const reads: ({ readonly asked: string } & PromiseWithResolvers<string>)[] = []
  const hook = renderHook(
    ({ subject, again }: Props) =>
      useLoaded(
        subject,
        () => {
          const read = { asked: `${subject} ${again ?? ''}`.trim(), ...Promise.withResolvers<string>() }
          reads.push(read)
          return read.promise
        },
        again,
      ),
    { initialProps },
  )
  const settle = (index: number, answer: string | Error) =>
    act(async () => {
      if (answer instanceof Error) reads[index]?.reject(answer)
      else reads[index]?.resolve(answer)
    })
  return { ...hook, shown: () => hook.result.current, reads, settle }
}

test('another subject begins with nothing, and the late answer for the one before is dropped', async () => {
  const { rerender, shown, settle } = setUp({ subject: 'first' })
  rerender({ subject: 'second' })
  await settle(0, 'the first thread')
  expect(shown()).toMatchObject({ state: 'loading', isReading: true })
  await settle(1, 'the second thread')
  expect(shown()).toMatchObject({ state: 'loaded', value: 'the second thread', isReading: false })
  rerender({ subject: 'third' })
  expect(shown()).toMatchObject({ state: 'loading', isReading: true })
})

test('what is there stays while the same subject is read again, and when that fails', async () => {
  const { rerender, shown, settle } = setUp({ subject: 'inbox', again: 50 })
  await settle(0, '50 threads')
  rerender({ subject: 'inbox', again: 100 })
  expect(shown()).toMatchObject({ state: 'loaded', value: '50 threads', isReading: true })
  await settle(1, new Error('The store is busy.'))
  expect(shown()).toMatchObject({
    state: 'loaded',
    value: '50 threads',
    message: 'The store is busy.',
    isReading: false,
  })
  act(() => shown().reload())
  expect(shown()).toMatchObject({ message: '', isReading: true })
})

test('reads that come together are joined, and whoever asks after a change never gets what was so before it', async () => {
  const { rerender, shown, reads, settle } = setUp({ subject: 'inbox', again: 1 })
  for (const again of [2, 3, 4]) rerender({ subject: 'inbox', again })
  expect(reads).toHaveLength(1)
  await settle(0, 'old')
  expect(shown().state).toBe('loading')
  await settle(1, 'new')
  expect(reads.map(({ asked }) => asked)).toEqual(['inbox 1', 'inbox 4'])
  expect(shown()).toMatchObject({ value: 'new', isReading: false })
})

test('the answer of a change outranks a read that began before it, on its own subject only', async () => {
  const { rerender, shown, settle } = setUp({ subject: 'routes' })
  const { take } = shown()
  act(() => take('signed in'))
  await settle(0, 'signed out')
  expect(shown()).toMatchObject({ value: 'signed in', isReading: false })
  rerender({ subject: 'agents' })
  act(() => take('signed in again')) // by the button of the subject before
  await settle(1, 'six agents')
  expect(shown()).toMatchObject({ value: 'six agents' })
})

test('nothing is read before there is a subject, and a first failure can be tried again', async () => {
  const { rerender, shown, reads, settle } = setUp({ subject: null })
  expect(shown()).toMatchObject({ state: 'loading', isReading: false })
  expect(reads).toHaveLength(0)
  rerender({ subject: 'inbox' })
  await settle(0, new Error('The store is busy.'))
  expect(shown()).toMatchObject({ state: 'failed', message: 'The store is busy.' })
  act(() => shown().reload())
  await settle(1, 'here')
  expect(shown()).toMatchObject({ state: 'loaded', value: 'here' })
})

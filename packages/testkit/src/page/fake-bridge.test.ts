// @vitest-environment jsdom
import { expect, test, vi } from 'vitest'
import { FakeBridge } from './fake-bridge.ts'

test('answers are copies, as over the real bridge, and calls are on record', async () => {
  const notes = [
    { id: 'r1', text: 'Never promise a date.', fromFeedback: false, createdAt: '2026-03-02T08:00:00.000Z' },
  ]
  // One answer is a plain value and the other a promise; the bridge turns both into promises.
  const fake = new FakeBridge({ rules: () => notes, completeTask: async (id) => `done ${id}` })
  expect(await fake.tolvane.rules()).toEqual(notes)
  expect(await fake.tolvane.rules()).not.toBe(notes)
  expect(await fake.tolvane.completeTask('t1')).toBe('done t1')
  // This call has no answer and still doesn't throw, because it is a notification, which is only
  // recorded.
  fake.tolvane.finishUpdatePreparation('u1', true)
  expect(fake.calls('completeTask')).toEqual([['t1']])
  expect(fake.calls('finishUpdatePreparation')).toEqual([['u1', true]])
})

test('held calls are settled in the order that the test wants', async () => {
  const fake = new FakeBridge()
  const searches = fake.hold('mailboxCount')
  // Both calls are in the list as soon as they are made, in call order, so the later one can be
  // settled first.
  const [first, second] = [fake.tolvane.mailboxCount({ search: 'a' }), fake.tolvane.mailboxCount({ search: 'ab' })]
  searches[1].answer(2)
  expect(await second).toBe(2)
  searches[0].fail('The mailbox is offline.')
  await expect(first).rejects.toThrow(
    new Error("Error invoking remote method 'tolvane:mailbox-count': Error: The mailbox is offline."),
  )
})

test('a call that nobody answers, or that could not cross, stops the test', () => {
  const fake = new FakeBridge({ taskCounts: () => ({ mine: 0, delegated: 0, overdue: 0, done: 0, open: 0 }) })
  // The error comes synchronously and not as a rejected promise, hence the wrapping function.
  expect(() => fake.tolvane.syncNow()).toThrow('This test has no answer for the call "syncNow".')
  // The cast lets an event through where the type allows no argument, as when the method itself is
  // a button's handler.
  const onClick = fake.tolvane.taskCounts as (event: unknown) => void
  // A function can't be cloned, and arguments are checked before the answer is looked up, so
  // having one doesn't help.
  expect(() => onClick({ preventDefault() {} })).toThrow('could not be cloned')
})

test('dropped files arrive as they are', async () => {
  const fake = new FakeBridge()
  const drops = fake.hold('addDroppedComposeAttachments')
  const file = new File(['plan'], 'plan.txt')
  fake.tolvane.addDroppedComposeAttachments('d1', 3, [file])
  expect(drops[0].args).toEqual(['d1', 3, [file]])
})

test('a push reaches each subscription until its own end', () => {
  const fake = new FakeBridge()
  const listener = vi.fn()
  const endFirst = fake.tolvane.onAppCommand(listener)
  // The same listener again counts as a second subscription.
  fake.tolvane.onAppCommand(listener)
  fake.push('appCommand', 'reply')
  endFirst()
  // Ending twice must not touch the other subscription, which still gets 'forward'.
  endFirst()
  fake.push('appCommand', 'forward')
  fake.push('releaseUpdateRestart', 'u1')
  expect(listener.mock.calls).toEqual([['reply'], ['reply'], ['forward']])
})

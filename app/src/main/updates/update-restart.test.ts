/*
 * Tests the restart by itself, with windows that only write down what they are asked and an
 * installer that is a mock. A run stays pending until its windows have acknowledged the id they
 * were sent, so the tests start it, answer in its place and then await it. Failure on any of the
 * roads tried here has to release the windows and leave the restart free for another run.
 */
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { type RestartWindow, UpdateRestart } from './update-restart.ts'

let clock: FakeClock
let restart: UpdateRestart
let asked: { window: number; id: string; version: string }[]
let released: number[]
const install = vi.fn()

beforeEach(() => {
  clock = new FakeClock()
  restart = new UpdateRestart(clock)
  asked = []
  released = []
  install.mockReset()
})

const windows = (...ids: number[]): RestartWindow[] =>
  ids.map((id) => ({
    id,
    prepare: (request) => void asked.push({ window: id, ...request }),
    // Counts a release only if it names the id of the first request, so a wrong id shows as a
    // missing window.
    release: (request) => void (request === asked[0]?.id && released.push(id)),
  }))
const run = (ids: number[], hasOutgoing = () => false) => restart.run(windows(...ids), '0.3.0', hasOutgoing, install)
const currentId = () => asked[0]?.id

test('the installer waits for the word of every window, and its failure sets them all free', async () => {
  const running = run([1, 2, 3])
  await expect(run([1])).rejects.toThrow('already being prepared')
  expect(asked.map(({ version }) => version)).toEqual(['0.3.0', '0.3.0', '0.3.0'])
  restart.acknowledge(1, currentId(), true)
  // Neither an old id nor a window that was never asked may stand in for window 2, which still
  // owes its answer.
  restart.acknowledge(2, 'an earlier one', true)
  restart.acknowledge(99, currentId(), true)
  restart.acknowledge(3, currentId(), true)
  await Promise.resolve()
  expect(install).not.toHaveBeenCalled()
  restart.acknowledge(2, currentId(), true)
  await running
  expect(restart.busy).toBe(true)
  // Calls what the installer was given for a failure that comes after the run has ended.
  install.mock.calls[0]?.[0]()
  expect(restart.busy).toBe(false)
  expect(released).toEqual([1, 2, 3])
})

test.each([
  ['a window can’t save', 'draft could not be saved', () => restart.acknowledge(1, currentId(), false)],
  ['a window says something else than yes', 'draft could not be saved', () => restart.acknowledge(1, currentId(), 1)],
  ['a window says nothing', 'did not confirm', () => clock.advance(15_000)],
])('when %s, nothing is installed and all can go on', async (_case, reason, happen) => {
  // Attached first, because `happen` itself brings about the rejection.
  const refused = expect(run([1, 2])).rejects.toThrow(reason)
  await happen()
  await refused
  expect(install).not.toHaveBeenCalled()
  expect(released).toEqual([1, 2])
  expect(restart.busy).toBe(false)
})

test('mail on its way out keeps the application open, before any window is asked and after', async () => {
  await expect(run([1], () => true)).rejects.toThrow('Nothing has been cancelled')
  expect(asked).toEqual([])
  // The first look lets the run begin and the second, after the windows have answered, stops it.
  // With no windows there is nothing to wait for in between.
  const looks = [false, true]
  await expect(run([], () => looks.shift() ?? true)).rejects.toThrow('Mail started sending')
  install.mockImplementation(() => {
    throw new Error('No installer.')
  })
  await expect(run([])).rejects.toThrow('No installer.')
  expect(restart.busy).toBe(false)
})

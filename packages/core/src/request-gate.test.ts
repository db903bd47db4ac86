import { HurriedClock } from '@tolvane/testkit/hurried-clock.ts'
import { expect, test } from 'vitest'
import { inBackground, RequestGate } from './request-gate.ts'

test('what the user waits for overtakes the background, and no more than allowed run at once', async () => {
  const gate = new RequestGate({ atOnce: 2, clock: new HurriedClock() })
  const order: string[] = []
  let running = 0
  let most = 0
  const work = (name: string) => async () => {
    order.push(name)
    most = Math.max(most, ++running)
    await new Promise(setImmediate)
    running--
  }
  const sync = inBackground(() => ['a', 'b', 'c', 'd'].map((name) => gate.pass(0, work(name))))
  await Promise.all([...sync, gate.pass(0, work('user'))])
  expect(order).toEqual(['a', 'b', 'user', 'c', 'd'])
  expect(most).toBe(2)
})

test('no minute costs more than its units', async () => {
  const clock = new HurriedClock()
  const gate = new RequestGate({ atOnce: 4, unitsAMinute: 6000, clock })
  const times: number[] = []
  const requests = Array.from({ length: 1000 }, () => gate.pass(40, async () => times.push(clock.now().getTime())))
  await Promise.all(requests)
  const perMinute = times.map((from) => times.filter((time) => time >= from && time < from + 60_000).length * 40)
  expect(Math.max(...perMinute)).toBeLessThanOrEqual(6000)
  expect(times[999] - times[0]).toBeLessThan(9 * 60_000) // 40,000 units, with little waste
})

test('a request that costs more than can be had at once passes all the same', async () => {
  const gate = new RequestGate({ atOnce: 1, unitsAMinute: 60, clock: new HurriedClock() })
  expect(await gate.pass(500, async () => 'passed')).toBe('passed')
})

import { expect, test } from 'vitest'
import { FakeClock } from './fake-clock.ts'

test('timers run at their own moments, also those that another began on the way', async () => {
  const clock = new FakeClock('2026-03-02T09:00:00Z')
  const ran: string[] = []
  const note = (name: string) => ran.push(`${name} ${clock.now().toISOString().slice(11, 19)}`)
  clock.after(3000, () => note('late'))
  clock.after(1000, async () => {
    await null
    clock.after(1000, () => note('begun later'))
  })
  clock.after(500, () => note('never'))()
  await clock.advance(2999)
  expect(ran).toEqual(['begun later 09:00:02'])

  clock.set('2026-03-01T00:00:00Z') // put back by a day: the timer waits no longer for that
  await clock.advance(1)
  expect(ran.slice(1)).toEqual(['late 00:00:00'])
})

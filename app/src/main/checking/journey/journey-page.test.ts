import type { Clock } from '@tolvane/core/clock.ts'
import { FakePage } from '@tolvane/testkit/fake-windows.ts'
import { HurriedClock } from '@tolvane/testkit/hurried-clock.ts'
import { expect, test } from 'vitest'
import { JourneyPage } from './journey-page.ts'

test('what never comes ends the wait after fifteen seconds, with what the page shows instead', async () => {
  const fake = new FakePage()
  fake.answer = () => ({ hash: '#mail', text: 'a'.repeat(800) })
  const clock = new HurriedClock()
  const began = clock.now().getTime()
  const wait = new JourneyPage(fake, clock).waitFor('Inbox load', () => false)
  await expect(wait).rejects.toThrow(new Error(`Inbox load timed out at #mail: ${'a'.repeat(700)}`))
  expect(clock.now().getTime() - began).toBeGreaterThanOrEqual(15_000)
})

test('a machine that stood still past the limit gets one more look', async () => {
  let nowMs = 0
  const clock: Clock = {
    now: () => new Date(nowMs),
    after(_delayMs, action) {
      setImmediate(action)
      return () => {}
    },
  }
  const fake = new FakePage()
  fake.answer = () => {
    nowMs += 60_000 // what came meanwhile is drawn only now
    return { hash: '', text: nowMs === 60_000 ? 'Loading…' : 'Inbox' }
  }
  await new JourneyPage(fake, clock).waitFor('Inbox load', ({ text }) => text === 'Inbox')
})

test('a fault in the page and a missing element each name themselves', async () => {
  const fake = new FakePage()
  const page = new JourneyPage(fake, new HurriedClock())
  fake.answer = () => false
  await expect(page.clickSidebar('mail')).rejects.toThrow('Sidebar row mail is missing.')
  fake.answer = () => {
    throw new Error('x is not defined')
  }
  await expect(page.snapshot()).rejects.toThrow('Renderer step failed: x is not defined')
})

test('a window that hangs is given up, at the step where it does', async () => {
  const fake = new FakePage()
  fake.answer = () => new Promise(() => {})
  const page = new JourneyPage(fake, new HurriedClock())
  const silence = 'The window has not answered for a minute at "Inbox load".'
  await expect(page.waitFor('Inbox load', () => true)).rejects.toThrow(silence)
  await expect(page.load('reload', new Promise(() => {}))).rejects.toThrow('at "reload"')
})

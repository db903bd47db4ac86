/*
 * Checks that made-up mail is repeatable under a seed, exact in number and unique in its ids, and
 * that a thread keeps one subject and runs forward in time.
 */
import { expect, test } from 'vitest'
import { madeUpMail } from './made-up-mail.ts'

test('the same seed gives the same mail, as much as was asked for', () => {
  const mail = [...madeUpMail(501, { seed: 7 })]
  expect(mail).toHaveLength(501)
  expect([...madeUpMail(501, { seed: 7 })]).toEqual(mail)
  expect(new Set(mail.map(({ id }) => id)).size).toBe(501)
  expect([...madeUpMail(1, { seed: 8 })][0]?.bodyText).not.toBe(mail[0]?.bodyText)
})

test('a thread keeps to its subject and its order', () => {
  const threads = Object.values(Object.groupBy(madeUpMail(400), ({ threadId }) => threadId)).map(
    (thread = []) => thread,
  )
  const longest = threads.toSorted((a, b) => b.length - a.length)[0] ?? []
  expect(longest.length).toBeGreaterThan(4)
  expect(new Set(longest.map(({ subject }) => subject?.replace('Re: ', ''))).size).toBe(1)
  const times = longest.map(({ receivedAt }) => receivedAt)
  // ISO timestamps in UTC of equal length sort as text in the order of time, so a plain toSorted
  // is enough.
  expect(times).toEqual(times.toSorted())
})

/*
 * Runs the shown inbox against a bridge whose answers the tests control, to follow how provider
 * history is fetched page by page. Held calls stay open until a test answers or fails them, so
 * each state in between can be looked at.
 */
import { screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { mailAbout, mailbox, pass, press, show, subjects, tick } from '../testing/shown-inbox.tsx'

/** The mailbox has more than the mirror: each page that is asked for brings one. */
const page = { added: 1, localCacheOnly: false }

test('the last page goes on as long as the provider has more, and says so', async () => {
  const pages = mailbox.bridge.hold('hydrateMailboxPage')
  mailbox.bridge.answers.mailboxCount = () => 201
  await show()
  await pass()
  expect(screen.getByText('1–200 of 201')).toBeTruthy()
  // `isPartial` keeps the walk going, so a second page is asked for. The total reads "about 201"
  // as long as the provider has more.
  pages[0]?.answer({ ...page, complete: false, isPartial: true })
  mailbox.mail = [...mailbox.mail, mailAbout('Older')]
  await pass(400)
  expect(subjects()).toContain('Older')
  expect(screen.getByText('1–200 of about 201')).toBeTruthy()
  expect(screen.getByText('Fetching more of this list… 1 so far.').hidden).toBe(false)

  // Without `isPartial` this list needs no further page, so the walk ends at two calls although
  // the history isn't complete.
  pages[1]?.answer({ ...page, complete: false })
  await pass()
  expect(screen.queryByText(/^Fetching/)).toBeNull()
  expect(pages).toHaveLength(2)
  await press('Next')
  await pass()
  pages[2]?.answer({ ...page, complete: true })
  await pass()
  expect(screen.getByText('201–201 of 201')).toBeTruthy()
})

test('a visit begins with the newest mail, and the other pages of the list go on from there', async () => {
  mailbox.bridge.answers.mailboxCount = () => 201
  await show()
  await pass()
  await press('Next')
  await pass()
  await press('Vendors')
  await pass()
  await press('Inbox')
  await pass()
  // The flag is true until the provider has answered for a list. Only the last list is remembered,
  // so Inbox counts as new again after Vendors.
  const visits = mailbox.bridge
    .calls('hydrateMailboxPage')
    .map(([query, isNewVisit]) => [query?.locationId, isNewVisit])
  expect(visits).toEqual([
    ['Inbox', true],
    ['Inbox', false],
    ['Vendors', true],
    ['Inbox', true],
  ])
})

test('what comes of a count is not told of the list that the user has gone on to', async () => {
  const counts = mailbox.bridge.hold('preflightMailbox')
  mailbox.bridge.answers.mailboxCount = () => 700
  await show()
  tick('Racks')
  await press(/^Select all matching/)
  await press('Sent')
  // The failure arrives after the list has changed, so its "local only" progress must be dropped.
  counts[0]?.fail('An exact provider-backed count is unavailable offline or without remote-search access.')
  await pass(400)
  expect(screen.queryByText(/^Local cache only/)).toBeNull()
})

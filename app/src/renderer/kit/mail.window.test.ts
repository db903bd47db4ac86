/*
 * Opens the sample mails one by one and checks that each can be read whole, fits the width,
 * fetches nothing and brings no active elements along. The page is opened once and not reloaded,
 * so the tests share it, and with it the growing list `asked`, of which each test looks only at
 * its own part.
 */
import { openPage } from '@tolvane/testkit/open-page.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'

let page: Page
const asked: string[] = []

beforeAll(async () => {
  page = await openPage(import.meta.dirname)
  await page.setViewportSize({ width: 640, height: 800 }) // narrower than the longest line
  // Listening starts once the page is open, so its own loading is not what gets counted.
  page.on('request', (request) => asked.push(request.url()))
  await page.getByRole('button', { name: 'Mail', exact: true }).click()
})
afterAll(() => page.context().browser()?.close())

// An entry begins with the subject, which finds the mail and names the test. After it come texts
// that must be readable. The first of these is waited for, so it should not occur in the mail
// opened before, which may still be showing.
test.each([
  ['Rye is back, and so is the long table', 'Keeps for nine days.', 'Reserve a loaf', 'Unsubscribe'],
  ['Your order 20-48113 is confirmed', 'Merino socks, pair', '€242.60'],
  [
    'Your parcel comes tomorrow between 10:00 and 12:00',
    'NP 4471 0098 2213',
    'Follow the parcel →',
    'All rights reserved',
  ],
  ['481 902 is your code', '481 902', 'It works for ten minutes.'],
  ['Invitation: Kick-off', 'Thu 5 March 2026, 14:00 – 14:45', 'Maybe', 'Save As… invite.ics 0.3 KB'],
  [
    'Re: Racks for hall 2',
    '7 messages · oldest to newest',
    'They could start on the 23rd.',
    'The floor in hall 2 carries',
  ],
  ['(no subject)', 'Running late, start without me 🚲'],
  ['Reading for the trip', 'https://ferries.example/west/summer-2026', 'Do you still have my small stove?'],
  ['موعد تسليم الطلبية رقم 2044', 'تأكيد عنوان التسليم', 'Dear Layla, has the delivery arrived yet?'],
  ['AW: Angebot 7731 – Rückfrage', 'vielen Dank für das Angebot.', 'Hafenstraße 9', 'Position 3: Montage, 2 Tage'],
  ['Two from the pier', 'It cleared up after you left!', 'See you on Sunday'],
  ['Re: [harbour-dev]', 'Confirmed. I can reproduce it', 'const isRepeated'],
  ['Fwd: Lease, signed copy', 'Page 7 has the new dates.', 'Dear Ms Osei,', 'right_of_way_for_the_neighbour'],
  ['Minutes, 24 February', 'Hall 2 gets racks with four levels.', 'Tomás measures the door', 'same link'],
  ['打ち合わせのお願い', 'みなと印刷の佐藤です。'],
  ['Scan from MFP-3', 'No message text was stored for this one.', 'Save As… SCN_0231.pdf'],
  ['Undelivered Mail Returned to Sender', 'Recipient address rejected: User unknown'],
  ['[PROBLEM] tide-import', 'worker-4.ops.example', 'wrote 18 412 rows'],
  ['Pallets a month, by hall', 'Yard (covered)', 'Whole year'],
  ['Stock list, complete', 'Article 25995', 'The end is missing here'],
  ['Your mailbox will be closed TODAY', 'expires in 2 hours', "<script>document.title='Ran'</script>"],
  ['Fw:Fw:Fw:Fw: READ_THIS', 'Send this to seven friends.'],
])('%s', async (subject, ...words) => {
  // Requests from here on belong to this test.
  const before = asked.length
  // A plain string matches any part of the name, so the button may hold more than the subject.
  await page.getByRole('button', { name: subject }).click()
  const reader = page.getByRole('region', { name: 'Conversation', exact: true })
  await reader.getByText(words[0]).first().waitFor()
  // An opened `details` no longer matches, so the first match is always the next to open, and the
  // loop ends when none is left. An outer one comes before those inside it, which cannot be
  // clicked until it is open.
  for (const closed = reader.locator('details:not([open]) > summary'); await closed.count(); )
    await closed.first().click()
  await reader.evaluate((element) => element.scrollIntoView(false)) // of a long mail only what is near is laid out

  // It can be read whole, and nothing that the sender hid has come to light.
  for (const each of words) await expect.poll(() => reader.innerText()).toContain(each)
  // `innerText` leaves out what is not displayed, so this fails only if hidden text has become
  // visible.
  expect(await reader.innerText()).not.toContain('Invisible')
  // Zero means that nothing sticks out sideways, even at a width of 640.
  expect(await reader.evaluate((element) => element.scrollWidth - element.clientWidth)).toBe(0)

  // Nothing was fetched, nothing ran, and nothing waits to do so.
  expect(asked.slice(before).filter((url) => !url.startsWith('data:'))).toEqual([])
  // One sample shows a script that would set the title to "Ran". The unchanged title tells that it
  // stayed text.
  expect(await page.title()).toBe('Screen kit')
  expect(
    await reader.locator('script, style, iframe, form, input, object, embed, video, audio, base, meta').count(),
  ).toBe(0)
  const targets = await reader
    .locator('a')
    .evaluateAll((links) => links.map((link) => [link.getAttribute('target'), link.getAttribute('href')]))
  // A link without an address gives null and fails as well. A mail without links passes.
  for (const [target, href] of targets) expect([target, href]).toEqual(['_blank', expect.stringMatching(/^https?:/)])
})

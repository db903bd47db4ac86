/*
 * Goes through an update in real windows, with a fake update feed and a filled mailbox behind
 * them. One test lets the restart happen and looks for every draft and place in the new version,
 * the other has a window that never answers and expects the old one to be usable again. The
 * helpers read the shared `page` when they are called, so they follow it to the main window of the
 * restarted application.
 */
import { FakeUpdateFeed } from '@tolvane/testkit/fake-update-feed.ts'
import { everydayMail } from '@tolvane/testkit/mail/everyday-mail.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Page } from 'playwright-core'
import { afterEach, beforeEach, expect, test } from 'vitest'

let feed: FakeUpdateFeed
let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page

beforeEach(async () => {
  feed = await FakeUpdateFeed.start()
  feed.release = { version: '0.3.0', name: 'Calmer mornings', notes: 'The brief is shorter.' }
  mail = await openMailWindow('microsoft', (mailbox) => {
    for (const each of everydayMail) mailbox.add(each)
  })
  feed.packageFor(mail.app.desktop)
  page = mail.page
})
afterEach(async () => {
  await mail.end()
  await feed.close()
})

/**
 * Without `exact`, a name would also match longer ones that contain it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true })
const row = (subject: string) => page.locator('[data-thread-id]', { has: page.getByText(subject, { exact: true }) })
const body = () => page.getByRole('textbox', { name: 'Message body' })
/**
 * Names the focused element by its label, or by its text if it has none, as with a plain button.
 */
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)

async function writeReply(words: string): Promise<void> {
  await page.reload() // the mailbox has been connected behind its back
  await page.locator('[data-item=mail]').click()
  // The filter is part of the place that must come back after the update.
  await button('Filter').click()
  await page.getByRole('menuitemradio', { name: 'Without attachments' }).click()
  await row('Minutes, 24 February').click()
  await button('Reply').click()
  // The keyboard types into whatever has the focus, so the words must wait for the editor.
  await expect.poll(focused).toBe('Message body')
  await page.keyboard.type(words)
}

/**
 * Ends on the connections page with the update downloaded, so a return to the mail has to look
 * past the page where the restart is pressed.
 */
async function getReady(): Promise<void> {
  await button('Connections').click()
  await button('Check for updates').click()
  await button('Download 0.3.0').click()
  await button('Restart and install').waitFor()
}

test('after an update every word and place is there again', async () => {
  const { app, service, clock } = mail
  await writeReply('Four levels are')
  // Opens a window of its own, which gives the update a second draft to save next to the reply.
  await button('Compose').click()
  const popOut = await app.composePage()
  await popOut.getByRole('textbox', { name: 'Message body' }).click()
  await popOut.keyboard.type('Dear Mira, the ra')
  await getReady()
  await button('Restart and install').click()
  await expect.poll(() => app.desktop.lifecycle.installer).toContain('TolvaneMail-0.3.0')

  // The same mail service and clock carry on, so only the application is new.
  await app.startUpdated('0.3.0', { fetch: service.fetch, clock })
  page = await app.mainPage()
  await page.getByRole('heading', { name: 'Minutes, 24 February', level: 1 }).waitFor()
  await button('Review draft').click()
  await expect.poll(() => body().inputValue()).toBe('Four levels are')
  await button('‹ Back').click()
  await page.locator('.inbox-header').getByText('Without attachments').waitFor()
  await page.locator('[data-item=drafts]').click()
  // The popped-out draft does not reopen by itself. It is found among the drafts, without a
  // subject because none was typed.
  await page.locator('[data-draft-id]', { hasText: '(no subject)' }).click()
  await expect.poll(() => body().inputValue()).toBe('Dear Mira, the ra')
})

test('when a window says nothing, all can be worked in again after 15 seconds', async () => {
  const { app, clock } = mail
  await writeReply('Four levels are')
  await button('Compose').click()
  const silent = await app.composePage()
  const debugging = await silent.context().newCDPSession(silent)
  await debugging.send('Debugger.enable')
  // Stops all script in the popped-out window, so it can't answer the request to save.
  await debugging.send('Debugger.pause')
  await getReady()
  await button('Restart and install').click()
  // The main window has saved its own drafts and stays frozen while the other one is silent.
  await page.getByText('Drafts saved. Restarting TolvaneMail…').waitFor()
  // These keys must have no effect. The focus is checked below to be back on the button where it
  // was.
  await page.keyboard.press('Control+k')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  // Moves the application's clock, so the test does not wait 15 real seconds.
  await clock.advance(15_000)
  await page.getByText('An open window did not confirm its drafts were saved.').first().waitFor()
  await expect.poll(focused).toBe('Restart and install')
  // Once its script runs again, the silent window must take text too and not be left frozen by the
  // request it missed.
  await debugging.send('Debugger.resume')
  await silent.getByRole('textbox', { name: 'Message body' }).click()
  await silent.keyboard.type('It goes on.')
  expect(await silent.getByRole('textbox', { name: 'Message body' }).inputValue()).toBe('It goes on.')
})

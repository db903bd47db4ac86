/*
 * Runs the mail screen in a real window against a simulated Outlook and then a simulated Gmail
 * service, and checks both what the user sees and what the service holds afterwards. Each group
 * opens its window once and its tests share that mailbox, so they depend on their order: a test
 * undoes its changes, or later ones reckon with them. Most waiting is done by polling the page,
 * because focus, counts and confirmations follow an action with a delay.
 */
import type { MimePart } from '@tolvane/testkit/gmail/mime.ts'
import { everydayMail } from '@tolvane/testkit/mail/everyday-mail.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'

/**
 * Each group sets this in its beforeAll. The helpers below are functions so that they look at the
 * page of the group that is running.
 */
let page: Page

const button = (name: string) => page.getByRole('button', { name, exact: true })
const count = () => page.locator('.inbox-header__meta').textContent()
const actions = () => page.getByRole('group', { name: 'Actions on the selected conversations' })
const reader = () => page.getByRole('region', { name: 'Conversation reader' })
const folder = (name: string) =>
  page.getByRole('navigation', { name: 'Mailbox locations' }).getByRole('button', { name, exact: true })
const heading = (name: string) => reader().getByRole('heading', { name, exact: true })
/**
 * The exact match keeps 'Plan 2' from finding Plan 20 to 29 as well.
 */
const row = (subject: string) => page.locator('[data-thread-id]', { has: page.getByText(subject, { exact: true }) })
/**
 * Gives the label of the focused element, or its text when it has none, so tests can name where
 * the keyboard is.
 */
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)

const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/** Presses the key until that has the focus. It is an error when it takes more presses than a user would accept. */
async function walk(key: string, name: string | RegExp, most: number): Promise<void> {
  // The key is pressed before the first look, so an element that has the focus already is not
  // counted as reached.
  for (let pressed = 0; pressed < most; pressed++) {
    await page.keyboard.press(key)
    // A string becomes an unanchored pattern here and may match a part of the label; /^Inbox$/
    // asks for the whole.
    if ((await focused())?.match(name)) return
  }
  throw new Error(`${name} is more than ${most} times ${key} away.`)
}

async function showMail(conversations: number): Promise<void> {
  await page.reload()
  await page.locator('[data-item=mail]').click()
  await page.getByText(`${conversations} conversations`).waitFor()
}

describe('in an Outlook mailbox', () => {
  let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
  const inFolder = (name: string) => mail.service.mailbox.in(name).map(({ subject }) => subject)

  beforeAll(async () => {
    mail = await openMailWindow('microsoft', (mailbox) => {
      mailbox.addFolder('Vendors')
      // The everyday mail goes to the archive, which leaves the inbox to the 50 plans that the
      // counts below rely on.
      for (const each of everydayMail) mailbox.add({ ...each, folder: 'archive' })
      // The shared conversationId makes these 60 messages one conversation. Counting down adds the
      // oldest first, an hour old, and the newest last, a minute old.
      for (let number = 60; number > 0; number--) {
        const receivedAt = new Date(Date.now() - number * 60_000).toISOString()
        mailbox.add({ subject: 'Long story', conversationId: 'long', folder: 'archive', receivedAt })
      }
      // Plan 1 is the newest and so the first row, and the numbers rise down the list.
      for (let number = 50; number > 0; number--) {
        mailbox.add({ subject: `Plan ${number}`, receivedAt: new Date(Date.now() - number * 60_000).toISOString() })
      }
    })
    page = mail.page
    await showMail(50)
  })
  afterAll(() => mail.end())

  test('a command that leads to the mail leads to its list, and Tab to the first conversation', async () => {
    await page.locator('[data-item=tasks]').click()
    await press('Control+k')
    await page.keyboard.type('mail mirror')
    await press('Enter')
    await page.locator('.command-palette-panel').waitFor({ state: 'detached' })
    await expect.poll(focused).toBe('Scrollable conversations')
    await press('Tab')
    // The blank after the 1 rules out Plan 10 to 19.
    expect(await focused()).toMatch(/^Select Plan 1 /)
  })

  test('50 are archived, but for one that the provider refuses, and come back', async () => {
    const [refused] = mail.service.mailbox.in('inbox')
    // The fault hits just the move of this one message. The path is decoded first, since an id may
    // be escaped in it.
    mail.service.fault = ({ path }) =>
      decodeURIComponent(path).includes(`${refused?.id}/move`) ? { status: 403, code: 'ErrorAccessDenied' } : null
    await page.getByRole('checkbox').first().focus()
    // A row has two tab stops, its checkbox and its button, so two Tabs lead to the next checkbox.
    // Rows further down are built as the list scrolls along with the focus.
    for (let ticked = 0; ticked < 50; ticked++) {
      await page.keyboard.press('Space')
      await page.keyboard.press('Tab')
      await page.keyboard.press('Tab')
    }
    await page.getByText('50 selected').waitFor()
    await actions().getByText('Archive').click()
    await page.getByText(/^49 changed; 1 failed\./).waitFor()
    await expect.poll(count).toBe('1 conversations')
    expect(inFolder('inbox')).toEqual([refused?.subject])

    await button('Undo').click()
    await page.getByText('Mailbox state restored exactly.').waitFor()
    await expect.poll(count).toBe('50 conversations')
    expect(inFolder('inbox')).toHaveLength(50)
    // The service is shared with the tests that follow, which need their moves to succeed.
    mail.service.fault = () => null
  })

  test('all that mail is for can be done without a mouse', async () => {
    await button('Hide folders').focus()
    await walk('Tab', /^Inbox$/, 1)
    await press('Enter')
    await walk('Tab', 'Search mail', 12)
    await page.keyboard.type('Plan 2')
    // Plan 2 and Plan 20 to 29 match, which makes 11.
    await expect.poll(count).toBe('11 conversations')
    await walk('Tab', 'Scrollable conversations', 7)
    // The first Tab enters a row at its checkbox and the last goes on to its button, so the next
    // round starts in the next row. Ten of the 11 get ticked.
    for (let ticked = 0; ticked < 10; ticked++) await press('Tab', 'Space', 'Tab')
    await page.getByText('10 selected').waitFor()
    // From the tenth row's button it takes 20 presses back to the list itself, two for each row,
    // which leaves five for the way to Archive.
    await walk('Shift+Tab', /^Archive$/, 25)
    await press('Enter')
    await expect.poll(count).toBe('1 conversations')
    await walk('Shift+Tab', /^Undo$/, 1)
    await press('Enter')
    await expect.poll(count).toBe('11 conversations')

    await expect.poll(focused).toBe('Scrollable conversations')
    // The two Tabs pass the checkbox and reach the button of the first row, and Enter opens it.
    await press('Tab', 'Tab', 'Enter')
    await heading('Plan 2').waitFor()
    await walk('Tab', /^Move to…$/, 6)
    await press('Enter')
    await walk('Tab', /^Vendors$/, 9)
    await press('Enter')
    await expect.poll(count).toBe('10 conversations')
    await expect.poll(focused).toBe('Scrollable conversations')
    await press('Tab', 'Tab', 'Enter')
    // Plan 2 has gone to Vendors, so Plan 20 is now the newest match and the first row.
    await heading('Plan 20').waitFor()
    await press('Escape')
    // The later tests need the whole inbox again.
    await page.getByLabel('Search mail').fill('')
  })

  test('the second click of a double click does nothing to what has come under it', async () => {
    const notes = () => page.locator('.change-notes').textContent()
    await row('Plan 5').click()
    const archive = await reader().getByRole('button', { name: 'Archive' }).boundingBox()
    // A point just inside the Archive button. With the reader closed again, a row of the list lies
    // there.
    const [x, y] = [(archive?.x ?? 0) + 9, (archive?.y ?? 0) + 9]
    await press('Escape')
    // The first click opens that conversation, and the second lands where Archive has just
    // appeared.
    await page.mouse.dblclick(x, y)
    await reader().waitFor()
    expect(await notes()).not.toMatch(/Applying|Archive/)

    await page.mouse.click(x, y)
    await reader().waitFor({ state: 'hidden' })
    // Now the other way round: the click above archived and closed the reader. The second half of
    // the double click is sent by itself, after that wait, and must not open the row that has come
    // under the pointer.
    await page.mouse.down({ clickCount: 2 })
    await page.mouse.up({ clickCount: 2 })
    expect(await reader().count()).toBe(0)
    await button('Undo').click()
    await page.getByText('Mailbox state restored exactly.').waitFor()
  })

  test('whoever reads on from mail to mail comes back to the last one', async () => {
    await row('Plan 1').click()
    // The first step leads from Plan 1 to Plan 3, and the thirtieth to Plan 32.
    for (let read = 0; read < 30; read++) await press('j')
    await heading('Plan 32').waitFor() // Plan 2 has been moved
    await press('Escape')
    await expect.poll(focused).toContain('Plan 32')
    // Without a box y is NaN, which is less than nothing, so the check fails instead of passing by
    // default.
    const { y = Number.NaN } = (await page.locator(':focus').boundingBox()) ?? {}
    expect(y).toBeLessThan(await page.evaluate<number>('innerHeight'))
  })

  test('a long conversation is not read before its newest message is in view', async () => {
    await folder('Archive').click()
    await row('Long story').click()
    await page.getByText('60 messages · oldest to newest').waitFor()
    // Longer than the two seconds after which a mail in view is marked read. A fixed wait is
    // needed, as there is no event to poll for when nothing should happen.
    await page.waitForTimeout(2500)
    expect(await button('Mark read').count()).toBe(1)
    await press('End')
    await button('Mark unread').waitFor()
    await folder('Inbox').click()
  })

  test('in a narrow window the focus goes with folders and list', async () => {
    await page.setViewportSize({ width: 760, height: 700 })
    await button('‹ Folders').press('Enter')
    await expect.poll(focused).toBe('Inbox')
    await walk('Tab', 'Vendors', 9)
    await press('Enter')
    // Vendors holds Plan 2, and the focus goes to its list. In Drafts, where the setup put no
    // mail, it is expected in the search field.
    await expect.poll(focused).toBe('Scrollable conversations')
    await button('‹ Folders').click()
    await folder('Drafts').press('Enter')
    await expect.poll(focused).toBe('Search mail')
    await button('‹ Folders').click()
    await folder('Inbox').click()
    await page.setViewportSize({ width: 1100, height: 1100 })
  })

  test('a mail that is looked at for two seconds is read, and nothing else on the screen changes', async () => {
    await page.getByRole('group', { name: 'Show' }).getByText('Unread').click()
    await expect.poll(() => page.locator('.change-notes').innerText()).toBe('') // those of earlier changes have gone
    await row('Plan 5').click()
    await page.getByText('Open in Outlook').waitFor()
    const words = () => page.locator('.app-shell').innerText()
    // Has to be taken before the two seconds are over, while the button still says 'Mark read'.
    const before = await words()
    await button('Mark unread').waitFor()
    // replace changes the first match alone, so one button may differ and the rest of the window's
    // text must be the same.
    expect(await words()).toBe(before.replace('Mark read', 'Mark unread'))
    expect(mail.service.mailbox.in('inbox').find(({ subject }) => subject === 'Plan 5')?.isRead).toBe(true)
    await page.keyboard.press('j')
    await page.getByRole('heading', { name: 'Plan 6' }).waitFor()
    await page.keyboard.press('Escape')
    await expect.poll(focused).toContain('Plan 6')
    await button('All').click()
  })

  test('a folder is made, and a conversation moved there with the mouse', async () => {
    await button('New folder').click()
    await page.getByLabel('Name').fill('Claims')
    await page.keyboard.press('Enter')
    await page.getByText('Created folder “Claims” in Outlook.').waitFor()
    // No row is ticked, so the drag carries this one conversation.
    await row('Plan 7').dragTo(button('Claims'))
    await page.getByText('Move confirmed by provider.').waitFor()
    // The service gave the new folder its id, so it has to be looked up by name.
    const claims = [...mail.service.mailbox.folders.values()].find(({ displayName }) => displayName === 'Claims')
    expect(inFolder(claims?.id ?? '')).toEqual(['Plan 7'])
  })
})

describe('in a Gmail mailbox', () => {
  let mail: Awaited<ReturnType<typeof openMailWindow<'google'>>>

  beforeAll(async () => {
    mail = await openMailWindow('google', (mailbox) => {
      mailbox.addFolder('Claims')
      for (const each of everydayMail) mailbox.add(each)
    })
    page = mail.page
    await showMail(22)
  })
  afterAll(() => mail.end())

  // Finds the message by its Subject header and reads its labels from the service, afresh at each
  // call, so that it can be polled.
  const labelsOf = (subject: string) => {
    const isIt = ({ headers }: MimePart) => headers.some(({ name, value }) => name === 'Subject' && value === subject)
    return [...mail.service.mailbox.messages.values()].find(({ mime }) => isIt(mime))?.labelIds
  }

  test('a label is put on a conversation, and taken off', async () => {
    const [claims] = [...mail.service.mailbox.labels.values()].filter(({ name }) => name === 'Claims')
    await row('Reading for the trip').click()
    // The first round puts the label on and the second takes it off. The words are part of the
    // checkbox's name, so finding it also proves the state before the click.
    for (const [words, isOn] of [
      ['Not applied', true],
      ['Applied to all', false],
    ] as const) {
      await button('Labels…').click()
      await page.getByRole('checkbox', { name: `Claims ${words}` }).click()
      await button('Apply labels').click()
      await expect.poll(() => labelsOf('Reading for the trip')?.has(claims?.id ?? '')).toBe(isOn)
      await page.getByText('Labels confirmed by provider.').waitFor()
    }
    expect(await reader().getByRole('heading', { level: 1 }).textContent()).toBe('Reading for the trip')
    await page.keyboard.press('Escape')
  })

  test('what has no room in the toolbar is in its menu, and each Escape closes one thing', async () => {
    const onRow = () => reader().getByRole('toolbar').getByRole('button').allTextContents()
    // Collects the toolbar's buttons and the menu's items in one sorted list, without the menu
    // button itself, so that the result doesn't depend on which of the two places holds an action.
    const actions = async () => {
      await button('More actions').click()
      const hidden = await page.getByRole('menuitem').allTextContents()
      const shown = (await onRow()).filter((label) => label !== '···')
      await page.keyboard.press('Escape')
      // This Escape must close the menu alone: the reader stays open and is used again below.
      await expect.poll(focused).toBe('More actions')
      return [...shown, ...hidden].sort()
    }
    await row('Reading for the trip').click()
    // The awaits run from left to right, so the row is read before the menu is opened.
    const [wide, whole] = [await onRow(), await actions()]
    await page.setViewportSize({ width: 460, height: 640 })
    await expect.poll(async () => (await onRow()).length).toBeLessThan(wide.length)
    expect(await actions()).toEqual(whole)
    await page.keyboard.press('Escape')
    await expect.poll(focused).toContain('Reading for the trip')
    await page.setViewportSize({ width: 1100, height: 1100 })
  })

  test('a long mail opens where it was left', async () => {
    const scroller = page.getByRole('region', { name: 'Conversation content' })
    const place = () => scroller.evaluate((element) => element.scrollTop)
    await row('Stock list, complete').click()
    // The end of the mail has to be there first, or the content might be too short to scroll to
    // 9000.
    await reader().getByText('Article 10000').waitFor()
    // The wheel acts on what is under the pointer.
    await scroller.hover()
    await page.mouse.wheel(0, 9000)
    await expect.poll(place).toBe(9000)
    await page.keyboard.press('j')
    await expect.poll(place).toBe(0)
    await press('Control+k', 'Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' }) // until then the palette takes the keys
    // Opening and closing the palette must leave the next mail at its top.
    expect(await place()).toBe(0)
    await press('k')
    // Going back to the stock list brings back its own position, although the mail after it was at
    // 0.
    await expect.poll(place).toBe(9000)
    await page.keyboard.press('Backspace')
    await expect.poll(focused).toContain('Stock list')
  })
})

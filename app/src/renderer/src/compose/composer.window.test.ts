import { writeFileSync } from 'node:fs'
import path from 'node:path'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import type { ComposeDraftView } from '#shared/views/compose.ts'

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
/** The window that the test types into. */
let page: Page

const body = () => page.getByLabel('Message body')
const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
const focused = () => page.locator(':focus')
const text = () => body().inputValue()
const stored = async () => {
  const drafts: readonly ComposeDraftView[] = await page.evaluate('tolvane.composeDrafts()')
  return drafts[0]
}
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/** Ctrl+Z takes back less at once when anything has left the page since, such as the mark of an unread mail. */
const pressUntil = (key: string, wanted: string) =>
  expect
    .poll(async () => {
      if ((await text()) !== wanted) await press(key)
      return text()
    })
    .toBe(wanted)

beforeAll(async () => {
  mail = await openMailWindow('microsoft', (mailbox) => {
    mailbox.add({ subject: 'Racks', text: 'Could you start on the 23rd?\nמתי נפגש?' })
  })
  await mail.page.reload() // it knows of the mailbox then
})
afterAll(() => mail.end())

/** What is typed lives through all that happens around it. */
async function typeThroughEverything(): Promise<void> {
  await page.keyboard.type('Yes, gladly')
  await expect.poll(async () => (await stored())?.bodyText).toBe('Yes, gladly')
  await press('Control+ArrowLeft')
  await page.keyboard.type('very ')
  await expect.poll(async () => (await stored())?.bodyText).toBe('Yes, very gladly')

  // An input method composes a word while the text before it is being saved.
  const keys = await page.context().newCDPSession(page)
  await keys.send('Input.imeSetComposition', { text: 'にほ', selectionStart: 2, selectionEnd: 2 })
  await expect.poll(async () => (await stored())?.bodyText).toBe('Yes, very にほgladly')
  await keys.send('Input.imeSetComposition', { text: 'にほん', selectionStart: 3, selectionEnd: 3 })
  await keys.send('Input.insertText', { text: '日本 ' })
  expect(await text()).toBe('Yes, very 日本 gladly')

  await press('Control+Enter')
  await expect.poll(() => focused().textContent()).toMatch(/^Undo send · /)
  await page.waitForTimeout(600) // a quicker press is taken for the second half of a double one
  await press('Enter')
  await body().and(focused()).waitFor()
  await pressUntil('Control+z', 'Yes, gladly')
  await pressUntil('Control+Shift+z', 'Yes, very 日本 gladly')
}

describe('beside the mail that it answers', () => {
  test('no save, no input method and no send takes the caret or Ctrl+Z away', async () => {
    page = mail.page
    await page.locator('[data-item=mail]').click()
    await page.getByText('Racks').click()
    await button('Reply').first().click()
    await body().and(focused()).waitFor()
    await typeThroughEverything()
  })

  test('in a low window an attached file comes into view, and the caret stays where it is', async () => {
    await page.setViewportSize({ width: 1024, height: 700 })
    await button(/Cc/).click()
    await body().focus()
    const file = path.join(mail.app.folder, 'offer.txt')
    writeFileSync(file, 'The offer')
    mail.app.desktop.dialogs.filesToOpen = [file]
    await button('Attach').dispatchEvent('click')
    const shown = page.getByRole('list', { name: 'Attachments' }).getByText('offer.txt')
    await shown.waitFor()
    const topOf = async (element: Locator) => (await element.boundingBox())?.y ?? Number.NaN
    expect(await topOf(shown)).toBeLessThan((await topOf(button('Attach'))) - 20)
    expect(await topOf(body().and(focused()))).toBeGreaterThan(await topOf(page.getByLabel('Email composer')))
  })

  test('a question in Hebrew ends at the left in the quote as well', async () => {
    await button('Original message is added below').click()
    const quote = page.getByRole('region', { name: 'Added below' }).getByText('מתי נפגש?')
    const placeOf = (sign: string) =>
      quote.evaluate(({ ownerDocument, firstChild, textContent }, sign) => {
        const range = ownerDocument.createRange()
        if (!firstChild) return Number.NaN
        range.setStart(firstChild, textContent.lastIndexOf(sign))
        range.setEnd(firstChild, textContent.lastIndexOf(sign) + 1)
        return range.getBoundingClientRect().x
      }, sign)
    expect(await placeOf('?')).toBeLessThan(await placeOf('מ'))
  })

  test('Escape answers a question first, and then closes the dock', async () => {
    await button('Discard').focus()
    await press('Enter')
    await button('Keep').and(focused()).waitFor()
    await press('Escape')
    await button('Discard').and(focused()).waitFor()
    await press('Escape')
    await expect.poll(() => body().count()).toBe(0)
    await expect.poll(async () => (await stored())?.bodyText).toBe('Yes, very 日本 gladly')
  })
})

describe('in its own window', () => {
  test('a column of a spreadsheet stays a list of recipients', async () => {
    await mail.page.getByRole('button', { name: 'Compose' }).click()
    page = await mail.app.composePage()
    await page.getByLabel('To').and(focused()).waitFor()
    await page.evaluate(`navigator.clipboard.writeText('ana@kestrel.example\\nMo Keller <mo@kestrel.example>\\n')`)
    await press('Control+v')
    await expect
      .poll(async () => (await stored())?.to)
      .toEqual([{ address: 'ana@kestrel.example' }, { name: 'Mo Keller', address: 'mo@kestrel.example' }])
  })

  test('an error moves neither Send nor the end of the text', async () => {
    const recipients = await page.getByLabel('To').inputValue()
    await page.getByLabel('To').fill('')
    await body().fill('A line\n'.repeat(80))
    await press('Control+End')
    const send = await button('Send').boundingBox()
    await press('Control+Enter')
    await page.getByText('Add at least one recipient before sending.').waitFor()
    expect(await button('Send').boundingBox()).toEqual(send)
    const below = () => body().evaluate((field) => field.scrollHeight - field.clientHeight - field.scrollTop)
    await expect.poll(below).toBeLessThan(1)
    await page.getByLabel('To').fill(recipients)
  })

  test('typing lives through the same', async () => {
    await body().fill('')
    await typeThroughEverything()
  })

  test('dropped files are attached', async () => {
    const file = path.join(mail.app.folder, 'plan.txt')
    writeFileSync(file, 'The plan')
    const mouse = await page.context().newCDPSession(page)
    const { x = 0, y = 0 } = (await body().boundingBox()) ?? {}
    const drag = (type: 'dragEnter' | 'dragOver' | 'drop') =>
      mouse.send('Input.dispatchDragEvent', {
        type,
        x: x + 20,
        y: y + 20,
        data: { items: [], files: [file], dragOperationsMask: 1 },
      })
    await drag('dragEnter')
    await drag('dragOver')
    await page.getByText('Drop files to copy encrypted snapshots into this draft').waitFor()
    await drag('drop')
    await page.getByText('plan.txt · 0.1 KB').waitFor()
    await expect.poll(() => page.getByText(/^Drop files/).count()).toBe(0)
  })
})

import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { ScriptedRoute } from '../../../../main/agents/testing/agents-app.ts'

const MAILS = 30
const JUDGEMENT = { category: 'needs_decision', reply_by: null, confidence: 0.9, safety: false, should_draft: false }

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page

beforeAll(async () => {
  const route = new ScriptedRoute()
  route.know('What do you say?', { ...JUDGEMENT, tasks: [] })
  route.know('Is it needed?', { reply: 'No.', proposals: [{ kind: 'hide', label: 'Put it away' }] })
  mail = await openMailWindow(
    'microsoft',
    (mailbox) => {
      for (let place = 1; place <= MAILS; place++) {
        const receivedAt = new Date(Date.now() - place * 60_000).toISOString()
        mailbox.add({ subject: `Plan ${place}`, conversationId: `Plan ${place}`, text: 'What do you say?', receivedAt })
      }
    },
    { adapters: { 'codex-cli': route } },
  )
  page = mail.page
  const judged = () => page.evaluate<number>('tolvane.triageCounts().then(({ all }) => all)')
  await vi.waitUntil(async () => (await judged()) === MAILS, { timeout: WAIT_LIMIT_MS })
})
afterAll(() => mail.end())
beforeEach(async () => {
  await page.setViewportSize({ width: 1100, height: 800 })
  await show('triage')
  await page.locator('.triage-row:focus').waitFor()
})

async function show(view: string) {
  await page.evaluate(`location.hash = '${view}'`)
  await page.reload()
}
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
const rows = () => page.locator('.triage-row')
const row = (subject: string) => page.locator(`.triage-row[aria-label="${subject}"]`)
const panels = () => page.getByRole('dialog', { name: /^Chat/ })
const names = () => panels().evaluateAll((all) => all.map(({ ariaLabel }) => ariaLabel))
const placeOf = (subject: string) => page.getByRole('dialog', { name: subject }).getAttribute('data-placement')
const button = (name: string) => page.getByRole('button', { name, exact: true })
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)
/** Until then a panel moves, and takes the focus back from others. */
const hasComeIn = () => expect.poll(() => panels().evaluate((panel) => panel.getAnimations().length)).toBe(0)
const ask = async (question: string) => {
  await page.keyboard.type(question)
  await press('Enter')
}

test('by keys alone: a chat on a row, a question, an offer accepted and undone, and back to the list', async () => {
  await row('Plan 3').press('c')
  await expect.poll(() => placeOf('Plan 3')).toBe('anchored')
  await hasComeIn()
  await ask('Is it needed?')
  await page.keyboard.type('And ')
  const top = await page.getByRole('combobox').evaluate((box) => box.getBoundingClientRect().top)
  const offer = button('Hide thread: Put it away')
  await offer.waitFor()
  expect(await page.getByRole('combobox').evaluate((box) => box.getBoundingClientRect().top)).toBe(top)
  await offer.press('Enter')
  await expect.poll(() => row('Plan 3').count()).toBe(0)
  await expect.poll(() => placeOf('Plan 3')).toBe('docked') // its row has gone
  await press('Enter') // once too often
  await press('Tab')
  expect(await focused()).toBe('Undo: Put it away')
  await press('Enter')
  await row('Plan 3').waitFor()
  await expect.poll(focused).toContain('Put it away — undone') // and not the next button
  await press('Escape')
  await expect.poll(() => panels().count()).toBe(0)
  expect(await focused()).toBe('Plan 3')

  await row('Plan 9').press('c')
  await ask('Is it needed?')
  await offer.press('Enter')
  await expect.poll(() => placeOf('Plan 9')).toBe('docked')
  await press('Escape')
  await expect.poll(() => panels().count()).toBe(0)
  expect(await focused()).toBe('Plan 1')

  await row('Plan 2').press('c')
  await page.keyboard.type('@')
  await page.getByRole('option').first().waitFor()
  await press('Escape')
  await expect.poll(() => page.getByRole('option').count()).toBe(0)
  expect(await names()).toEqual(['Chat about Plan 2'])
  await press('Escape', 'k') // which is for the list already
  await expect.poll(() => panels().count()).toBe(0)
  expect(await focused()).toBe('Plan 1')
})

test('a double click on the way to Vesk leaves the view as it is', async () => {
  await button('Ask Vesk').dblclick() // the version moves to where it was, and leads to Connections
  await panels().waitFor()
  expect(new URL(page.url()).hash).toBe('#triage')
  await panels().getByRole('button', { name: 'Close', exact: true }).click()
})

test('a chat that is docked takes the place of the one there, with the text and the caret where they were', async () => {
  await button('Ask Vesk').click()
  await hasComeIn()
  await row('Plan 4').press('c')
  await expect.poll(names).toEqual(['Chat about Plan 4']) // the other one would lie under it
  await press('Escape')
  await expect.poll(names).toEqual(['Chat with Vesk'])
  await row('Plan 4').press('c')
  await expect.poll(names).toEqual(['Chat about Plan 4'])
  const ids = await page.locator('[id^=vesk]').evaluateAll((all) => all.map(({ id }) => id))
  expect(new Set(ids).size).toBe(ids.length)
  await page.keyboard.type('Half a')
  await press('ArrowLeft')
  await button('Expand chat').last().click()
  await expect.poll(names).toEqual(['Chat about Plan 4'])
  expect(await placeOf('Plan 4')).toBe('docked')
  await press('Shift+Tab')
  await page.getByRole('combobox', { name: 'Message Vesk' }).focus()
  await page.keyboard.type('n')
  expect(await page.getByRole('combobox', { name: 'Message Vesk' }).inputValue()).toBe('Half na')
  await press('Escape')
  await expect.poll(() => panels().count()).toBe(0)
  expect(await focused()).toBe('Plan 4')
})

test('a chat keeps to its row while the list scrolls, on the side where there is room', async () => {
  /** Once the frame has been drawn. The layout is in whole px. */
  const isAtRow = () =>
    page.evaluate<boolean>(`new Promise((resolve) => requestAnimationFrame(() => setTimeout(() => {
      const { offsetTop: top, offsetHeight: height, dataset } = document.querySelector('.chat-panel')
      const row = document.querySelector('[data-chat-anchor]').getBoundingClientRect()
      const gap = dataset.side === 'below' ? top - row.bottom : row.top - top - height
      resolve(Math.abs(gap - 10) < 1)
    })))`)
  const scrollBy = (distance: number) => page.evaluate(`document.querySelector('.app-main').scrollBy(0, ${distance})`)
  await page.setViewportSize({ width: 1440, height: 900 })
  await rows().nth(8).scrollIntoViewIfNeeded()
  await rows().nth(8).press('c')
  await expect.poll(isAtRow).toBe(true)
  const sides = new Set<string | null>()
  for (let step = 0; step < 12; step++) {
    await scrollBy(50)
    expect(await isAtRow()).toBe(true)
    sides.add(await panels().getAttribute('data-side'))
  }
  expect(sides).toEqual(new Set(['above', 'below']))
  await page.setViewportSize({ width: 1100, height: 500 })
  await expect.poll(() => panels().getAttribute('data-placement')).toBe('docked')
})

test('what else stands beside a row lies over a docked chat, and waits for one beside a row', async () => {
  const form = page.getByRole('dialog', { name: /task/i })
  await button('Ask Vesk').click()
  await row('Plan 5').click({ button: 'right', position: { x: 60, y: 10 } })
  await page.getByRole('menuitem', { name: 'New task…' }).click()
  await page.keyboard.type('Call Ana')
  const { x = 0, y = 0, width = 0, height = 0 } = (await form.boundingBox()) ?? {}
  const onTop = `document.elementFromPoint(${x + width - 30}, ${y + height - 20}).closest('.mail-attached') !== null`
  expect(await page.evaluate(onTop)).toBe(true)
  await row('Plan 6').press('c')
  await expect.poll(() => form.isVisible()).toBe(false)
  await press('Escape')
  await expect.poll(() => form.isVisible()).toBe(true)
  expect(await form.getByRole('textbox').first().inputValue()).toBe('Call Ana')
})

test('mail that Vesk hides leaves the reader, and comes back to the list with Undo', async () => {
  await show('mail')
  const conversation = page.locator('[data-thread-id]', { hasText: 'Plan 7' })
  await conversation.click()
  await page.getByRole('heading', { name: 'Plan 7' }).waitFor()
  await page.getByText('···').click()
  await page.getByRole('menuitem', { name: 'Ask Vesk' }).click()
  await expect.poll(names).toEqual(['Chat about Plan 7'])
  await ask('Is it needed?')
  await button('Hide thread: Put it away').click()
  await expect.poll(() => page.getByRole('heading', { name: 'Plan 7' }).count()).toBe(0)
  await expect.poll(() => conversation.count()).toBe(0)
  await button('Undo: Put it away').click()
  await conversation.waitFor()
})

test('a chat about a task leads back to the task, and that to its row', async () => {
  await page.evaluate(`tolvane.createTask({ title: 'Call Ana' })`)
  await show('tasks')
  const task = page.locator('.task-row__title')
  await task.press('Enter')
  await button('Ask Vesk for help').press('Enter')
  await expect.poll(names).toEqual(['Chat about Task · Call Ana'])
  await press('Escape')
  const workspace = page.getByRole('dialog', { name: 'Call Ana' })
  await workspace.getByRole('button', { name: 'Ask Vesk for help' }).waitFor()
  await expect.poll(() => panels().count()).toBe(0)
  await press('Escape')
  await expect.poll(() => workspace.count()).toBe(0)
  expect(await task.evaluate((element) => element === element.ownerDocument.activeElement)).toBe(true)
})

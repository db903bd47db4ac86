import type { FakeMailbox } from '@tolvane/testkit/graph/fake-mailbox.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import type { Locator, Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { ScriptedRoute } from '../../../../main/agents/testing/agents-app.ts'

const FIRST = 100

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page
/** In this process: to start a command for each of 200 calls takes a slow machine minutes. */
const model = new ScriptedRoute()
let received = 0

function receive(mailbox: FakeMailbox, mails: number): void {
  for (let left = mails; left > 0; left--) {
    const subject = `Plan ${++received}`
    const receivedAt = new Date(Date.now() - 3_600_000 + received * 1000).toISOString()
    mailbox.add({ subject, conversationId: subject, text: 'What do you say?', receivedAt })
  }
}

/**
 * Somebody writes again on a thread, and the store knows it. The queue on screen doesn't yet. The mail is judged once the
 * function is called that comes back.
 */
async function answer(subject: string): Promise<() => void> {
  const { promise, resolve } = Promise.withResolvers<void>()
  model.thinking = promise
  mail.service.mailbox.add({ subject, conversationId: subject, text: 'What do you say? It has burst.' })
  await mail.sync()
  return resolve
}

const judged = () => page.evaluate<number>('tolvane.triageCounts().then(({ all }) => all)')
const refresh = () => page.evaluate(`dispatchEvent(new Event('tolvane:refresh'))`)
const row = (subject: string) => page.locator(`.triage-row[aria-label="${subject}"]`)
const focused = () => page.locator(':focus').evaluate((element) => element.ariaLabel ?? element.textContent)
/** The subject of the row that has the focus. */
const here = async () => (await page.locator('.triage-row:focus').getAttribute('aria-label')) ?? ''
/** The row that has the focus, above the bar. */
const isInSight = async () => {
  const [row, bar] = [page.locator('.triage-row:focus'), page.locator('.bulk-bar-inner')]
  const { y = -1, height = 0 } = (await row.boundingBox()) ?? {}
  return y >= 0 && y + height <= ((await bar.boundingBox())?.y ?? 0)
}
const press = async (...keys: readonly string[]) => {
  for (const key of keys) await page.keyboard.press(key)
}
/** What the user has done to threads and not undone, as the store has it. */
const changes = async () => {
  const actions = await page.evaluate<{ type: string; summary: string; undoneAt?: string }[]>('tolvane.activity(1000)')
  return actions.filter(({ type, undoneAt }) => type.startsWith('thread.') && !undoneAt).map(({ summary }) => summary)
}
const rules = async () => (await page.evaluate<{ text: string }[]>('tolvane.rules()')).map(({ text }) => text)

beforeAll(async () => {
  const judgement = { category: 'needs_decision', reply_by: null, confidence: 0.9, safety: false }
  model.know('What do you say?', { ...judgement, should_draft: false, tasks: [] })
  mail = await openMailWindow('microsoft', (mailbox) => receive(mailbox, FIRST), {
    adapters: { 'codex-cli': model },
  })
  page = mail.page
  await vi.waitUntil(async () => (await judged()) === FIRST, { timeout: WAIT_LIMIT_MS })
  await page.evaluate(`location.hash = 'triage'`)
  await page.reload()
  await page.locator('.triage-row:focus').waitFor()
})
afterAll(async () => {
  await mail.end()
})

test('a queue is worked off by keys while mail comes in, and the store holds what was pressed', async () => {
  const expected = { changes: [] as string[], rules: [] as string[] }
  const tomorrow = await page.evaluate(`new Date(Date.now() + 86400000).toLocaleDateString('sv')`)
  /** The thread goes, and the row that comes in its place has the focus. */
  const clear = async (summary: (subject: string) => string, ...keys: readonly string[]) => {
    const subject = await here()
    await press(...keys)
    await expect.poll(here).not.toBe(subject)
    expected.changes.push(summary(subject))
  }
  for (let round = 1; round <= 4; round++) {
    receive(mail.service.mailbox, 25)
    const sync = mail.sync()
    await press('j')
    await clear((subject) => `Closed "${subject}"`, 'd')
    await clear((subject) => `Snoozed "${subject}" until ${tomorrow}`, 's', 'Enter')
    await clear((subject) => `Hid "${subject}"`, 'Shift+F10', 'ArrowUp', 'ArrowUp', 'Enter')
    await press('Shift+Tab', 'Enter') // dismisses what is said of it

    const corrected = await here()
    await press('s', 'Escape') // on second thoughts
    await expect.poll(here).toBe(corrected)
    await press('w')
    await page.keyboard.type(`Skip ${corrected}.`)
    await press('Tab', 'Enter')
    await row(corrected).getByRole('textbox').waitFor({ state: 'detached' })
    expected.rules.push(`Skip ${corrected}.`)
    // Until the queue has been read again, the row takes no other request.
    await expect.poll(() => row(corrected).getByRole('button', { name: 'Done' }).isEnabled()).toBe(true)

    const closedTooEarly = await here()
    await press('d')
    await expect.poll(here).not.toBe(closedTooEarly)
    await press('Shift+Tab', 'Shift+Tab')
    expect(await focused()).toBe('Undo all')
    await press('Enter')
    await row(closedTooEarly).waitFor()
    await expect.poll(here).not.toBe('')
    await sync
  }
  expect((await changes()).sort()).toEqual(expected.changes.sort())
  expect((await rules()).sort()).toEqual(expected.rules.sort())
})

test('whoever writes again meanwhile is neither closed unread nor costs the user a letter', async () => {
  await press('k')
  const closing = await here()
  const judgeClosing = await answer(closing)
  await press('d')
  await expect.poll(here).not.toBe(closing)
  expect(await changes()).not.toContain(`Closed "${closing}"`)

  const correcting = await here()
  await press('w')
  await page.keyboard.type('Ask Anna')
  judgeClosing()
  await expect.poll(() => refresh().then(() => row(closing).count())).toBe(1)
  const judgeCorrected = await answer(correcting)
  await refresh()
  await page.keyboard.type(' first.')
  expect(await row(correcting).getByRole('textbox').inputValue()).toBe('Ask Anna first.')
  await press('Tab', 'Enter')
  await expect.poll(rules).toContain('Ask Anna first.')
  judgeCorrected()

  await expect.poll(here).not.toBe('')
  const answering = await here()
  await press('o')
  await page.getByRole('dialog').getByRole('button', { name: 'Reply', exact: true }).press('Enter')
  const letter = page.getByRole('dialog').getByLabel('Message body')
  await expect.poll(() => letter.evaluate((field) => field.matches(':focus'))).toBe(true)
  await page.keyboard.type('Yes, ')
  const judgeAnswered = await answer(answering)
  await refresh()
  await page.keyboard.type('please.')
  expect(await letter.inputValue()).toBe('Yes, please.')
  judgeAnswered()

  await page.evaluate(`tolvane.recentMail(1000).then((mails) => {
    return tolvane.setThreadHidden(mails.find(({ subject }) => subject === '${answering}').threadId, true)
  })`)
  await refresh()
  await row(answering).waitFor({ state: 'detached' })
  expect(await letter.inputValue()).toBe('Yes, please.')
  await press('Escape', 'Escape')
  await expect.poll(() => page.locator('.triage-row:focus').count()).toBe(1) // the keys still answer
})

/** More urgent than all that is there, and held: it stands at the top once the queue is read again. */
async function interruptSoon(subject: string): Promise<void> {
  model.know('Fire!', { confidence: 0.3, urgency_score: 100, category: 'needs_decision', safety: false })
  const before = await judged()
  mail.service.mailbox.add({ subject, text: 'Fire!' })
  await mail.sync()
  await expect.poll(judged).toBe(before + 1)
}

test('mail that comes in moves neither the row with the focus nor the one under the pointer', async () => {
  const interrupt = async (subject: string) => {
    await interruptSoon(subject)
    await refresh()
    await row(subject).waitFor()
  }
  const topOf = async (subject: string) => (await row(subject).boundingBox())?.y ?? Number.NaN
  /** A row under the pointer stands out by a pixel. */
  const isAt = async (subject: string, top: number) => Math.abs((await topOf(subject)) - top) < 1.5

  await page.reload()
  await page.locator('.triage-row:focus').waitFor()
  const focusedRow = await here()
  const before = await topOf(focusedRow)
  await interrupt('Fire in York')
  await expect.poll(() => isAt(focusedRow, before)).toBe(true)
  await press('Shift+F10')
  await interrupt('Fire in Bath')
  await expect.poll(() => isAt(focusedRow, before)).toBe(true)
  expect(await page.getByRole('menu').count()).toBe(1) // beside its row still
  await press('Escape')

  await page.getByRole('button', { name: 'Write replies' }).focus()
  const pointed = page.locator('.triage-row').nth(4)
  const subject = (await pointed.getAttribute('aria-label')) ?? ''
  await pointed.getByText('Done').hover()
  const pointedAt = await topOf(subject)
  await interrupt('Fire in Leeds')
  await expect.poll(() => isAt(subject, pointedAt)).toBe(true)

  const count = await judged()
  await page.mouse.click(...(await middleOf(row(subject).getByText('Done'))))
  await row(subject).waitFor({ state: 'detached' })
  await page.mouse.down({ clickCount: 2 }) // of a double click: another row's Done is there now
  await page.mouse.up({ clickCount: 2 })
  await page.getByText('1 done').waitFor()
  await page.mouse.move(0, 0)
  await page.waitForTimeout(200)
  expect(await judged()).toBe(count - 1)
})

test('each press of the mouse hits the thread that it was aimed at', async () => {
  await page.reload()
  await page.locator('.triage-row:focus').waitFor()
  const subjects = () => page.locator('.triage-row').evaluateAll((rows) => rows.map(({ ariaLabel }) => ariaLabel ?? ''))
  const pointed = () => page.locator('.triage-row:hover').getAttribute('aria-label')
  const [, , , , closing = '', next = ''] = await subjects()
  await row(closing).getByText('Done').hover()
  await interruptSoon('Fire in Ripon') // the press also brings this in
  await page.mouse.down()
  await page.mouse.up()
  await row('Fire in Ripon').waitFor()
  await expect.poll(pointed).toBe(next)
  await interruptSoon('Fire in Derby')
  await refresh()
  await row('Fire in Derby').waitFor()
  await expect.poll(pointed).toBe(next)

  await press('k') // the focus is meant, until the pointer moves
  const places = await subjects()
  const [between = '', , aimedAt = ''] = places.slice(places.indexOf(await here()) + 1)
  await row(aimedAt).getByText('Done').hover()
  await page.evaluate('new Promise((resolve) => setTimeout(resolve, 200))') // whoever aims rests a moment
  await page.evaluate(`tolvane.triageQueue('all').then((rows) => {
    return tolvane.completeThread(rows.find(({ subject }) => subject === '${between}').threadId)
  })`)
  await refresh()
  await row(between).waitFor({ state: 'detached' })
  await expect.poll(pointed).toBe(aimedAt)
})

test('whoever has chosen the queue in the sidebar goes on by j and k, and no other key leaves it', async () => {
  const place = page.locator('[data-item=triage]')
  const isThere = () => place.evaluate((element) => element.matches(':focus'))
  await page.locator('[data-item=tasks]').click()
  for (const key of ['j', 'k']) {
    await place.click()
    await page.locator('.triage-row').first().waitFor()
    await press('d', 'x', 'ArrowDown', 'Control+j')
    expect(await isThere()).toBe(true)
    await press(key)
    expect(await here()).not.toBe('')
  }
  const first = await here()
  await press('j')
  expect(await here()).not.toBe(first)

  await page.locator('[data-item=tasks]').click()
  await press('j')
  expect(await page.locator('[data-item=tasks]').evaluate((element) => element.matches(':focus'))).toBe(true)
  await place.click()
  await page.locator('.triage-row').first().waitFor()
  await press('j')
  await page.locator('.triage-row:focus').waitFor()
})

test('whoever double clicks “Wrong” writes the note, and none of its letters works the row', async () => {
  const first = page.locator('.triage-row').first()
  await first.getByRole('button', { name: 'AI feedback and undo' }).click()
  await first.getByRole('button', { name: 'Wrong' }).dblclick()
  await page.keyboard.type('d')
  expect(await first.getByRole('textbox').inputValue()).toBe('d')
  await first.getByRole('button', { name: 'Cancel' }).click()
})

test.each([
  ['the pointer has left them', () => page.mouse.move(0, 0)],
  ['a key goes on', () => press('j')],
])('the rows move up to where a notice stood once %s', async (_, letGo) => {
  await vi.waitUntil(() => page.evaluate('tolvane.agentActivity().then(({ length }) => length === 0)'), {
    timeout: WAIT_LIMIT_MS, // else another agent could meet with the failure, and make it good
  })
  model.next(new Error('Not now.'))
  await page.evaluate(`tolvane.triageQueue('needs_decision').then(([{ threadId }]) => tolvane.draftReply(threadId))`)
  await page.reload()
  const notice = page.getByRole('region', { name: 'Agent recovery' })
  await notice.waitFor()
  const first = page.locator('.triage-row').first()
  const top = async () => (await first.boundingBox())?.y ?? Number.NaN
  await first.hover()
  await page.waitForTimeout(500) // a pointer that only passes aims at nothing
  const before = await top()

  await page.evaluate(`tolvane.agentFailureHistory().then(([{ id }]) => tolvane.dismissAgentFailure(id))`)
  await page.evaluate(`dispatchEvent(new Event('tolvane:agent-failure-change'))`)
  await notice.waitFor({ state: 'detached' })
  await page.waitForTimeout(2000)
  expect(Math.abs((await top()) - before)).toBeLessThan(1.5)
  await letGo()
  await expect.poll(top).toBeLessThan(before - 20)
})

test('at the foot of the window the row that has the focus stands above the bar', async () => {
  await page.reload()
  await page.locator('.triage-row:focus').waitFor()
  for (let rows = 0; rows < 30; rows++) await press('j')
  const closed = await here()
  await press('d')
  await row(closed).waitFor({ state: 'detached' })
  await page.locator('.triage-row:focus').waitFor()
  await expect.poll(isInSight).toBe(true)
})

test('whoever closes a thread while others come in before it goes on in sight', async () => {
  model.know('Smoke!', {
    category: 'needs_decision',
    confidence: 0.9,
    urgency_score: 100,
    safety: false,
    reply_by: null,
  })
  await page.reload()
  await page.locator('.triage-row:focus').waitFor()
  await press('j', 'j', 'j', 'j')
  const before = await judged()
  for (let mails = 1; mails <= 30; mails++) mail.service.mailbox.add({ subject: `Smoke ${mails}`, text: 'Smoke!' })
  await mail.sync()
  await expect.poll(judged).toBe(before + 30)
  const closed = await here()
  await press('d')
  await row('Smoke 30').waitFor()
  await expect.poll(here).not.toBe(closed)
  await expect.poll(isInSight).toBe(true)
})

test('whoever has scrolled on stays there when the row with the focus goes', async () => {
  await page.reload()
  const first = await page.locator('.triage-row:focus').getAttribute('aria-label')
  await page.mouse.move(700, 400)
  await page.mouse.wheel(0, 2000)
  const scrolled = () => page.locator('.app-main').evaluate(({ scrollTop }) => scrollTop)
  await expect.poll(scrolled).toBe(2000)
  await page.evaluate(`tolvane.triageQueue('all').then((rows) => {
    return tolvane.completeThread(rows.find(({ subject }) => subject === '${first}').threadId)
  })`)
  await refresh()
  await expect.poll(here).not.toBe(first)
  expect(await scrolled()).toBeGreaterThan(1800)
})

async function middleOf(button: Locator): Promise<[number, number]> {
  const { x, y, width, height } = (await button.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 }
  return [x + width / 2, y + height / 2]
}

test('in a narrow window the queue stays where it is while an agent works', async () => {
  await page.setViewportSize({ width: 900, height: 700 })
  const height = async () => (await page.locator('.status-bar').boundingBox())?.height
  const before = await height()
  const judge = await answer(await here())
  await page.locator('.status-item', { hasText: 'Reviewer' }).waitFor()
  expect(await height()).toBe(before)
  judge()
})

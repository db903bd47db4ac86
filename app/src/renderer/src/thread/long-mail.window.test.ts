import type { FakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Page } from 'playwright-core'
import { afterAll, beforeAll, expect, test } from 'vitest'

const many = (piece: string, length: number) => piece.repeat(length / piece.length)
const SENTENCE = 'The racks in hall two carry four levels, if the floor is levelled first. '
const END = 'That was all.'

const stockList = Array.from({ length: 3000 }, (_, row) => {
  const hall = row % 250 === 0 ? `<td rowspan=250>Hall ${row / 250}` : ''
  return `<tr>${hall}<td>${row}<td>Article ${row * 7}${row % 90 === 0 ? ', which comes in three sizes' : ''}<td>${row % 50}`
})

/** Laid out as a whole, each keeps a window busy for seconds, and the accents crash it. */
const LONG: Record<string, FakeMail> = {
  'Stock list': { html: `<table>${stockList.join('')}</table><p>${END}` },
  'Small items': { html: `<ol>${many('<li>x', 40_000)}</ol><p>${END}` },
  'Small facts': { text: `${many('a: b\n', 40_000)}\n${END}` },
  'Small paragraphs': { html: `${many('<p>x', 40_000)}<p>${END}` },
  'A letter with accents': { html: `<p>e${many('\u0301', 100_000)} ${END}` },
  'One word': { html: `<p>${many('x', 2_000_000)} ${END}` },
  'Two directions': { text: `${many('aא', 2_000_000)} ${END}` },
  'One paragraph': { html: `<p>${many(SENTENCE, 2_000_000)}${END}` },
}

let mail: Awaited<ReturnType<typeof openMailWindow<'microsoft'>>>
let page: Page

const scroller = () => page.getByRole('region', { name: 'Conversation content' })

async function open(subject: string): Promise<void> {
  await page.locator('[data-thread-id]', { has: page.getByText(subject, { exact: true }) }).click()
  await page.locator('[data-newest]').waitFor()
  await page.evaluate('new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)))')
}

beforeAll(async () => {
  mail = await openMailWindow('microsoft', (mailbox) => {
    Object.entries(LONG).forEach(([subject, more], age) => {
      mailbox.add({ subject, receivedAt: new Date(Date.now() - (age + 1) * 60_000).toISOString(), ...more })
    })
  })
  page = mail.page
  await mail.sync()
  await page.reload()
  await page.locator('[data-item=mail]').click()
})
afterAll(() => mail.end())

test.each(Object.keys(LONG))('is there as a whole, and only what is near is laid out: %s', async (subject) => {
  const engine = await page.context().newCDPSession(page)
  await engine.send('Performance.enable', { timeDomain: 'threadTicks' }) // processor time of the page's own thread
  const figure = async (wanted: string) =>
    (await engine.send('Performance.getMetrics')).metrics.find(({ name }) => name === wanted)?.value ?? 0
  await engine.send('HeapProfiler.collectGarbage') // what the mail before has left
  const [objects, seconds] = [await figure('LayoutObjects'), await figure('LayoutDuration')]
  await open(subject)
  expect((await figure('LayoutObjects')) - objects).toBeLessThan(12_000)
  expect((await figure('LayoutDuration')) - seconds).toBeLessThan(2)
  expect((await page.locator('.message-content').textContent())?.endsWith(END)).toBe(true)
  await page.keyboard.press('Escape')
})

/** What stands first in the rows that are in view, where their columns begin, and how high the first is. */
function rowsInView() {
  return scroller().evaluate((element) => {
    const view = element.getBoundingClientRect()
    const isInView = (row: typeof element) => {
      const { top, bottom } = row.getBoundingClientRect()
      return row.checkVisibility({ contentVisibilityAuto: true }) && top > view.top && bottom < view.bottom
    }
    const rows = [...element.querySelectorAll<typeof element>('tr:not(.rich-table__widths)')].filter(isInView)
    const edges = rows.map((row) => [...row.children].slice(-3).map((cell) => cell.getBoundingClientRect().left))
    return {
      numbers: rows.map((row) => row.children[row.children.length - 3].textContent),
      edges: [...new Set(edges.map(String))],
      top: rows[0]?.getBoundingClientRect().top,
    }
  })
}

test('a long table has its columns, its end and its place as a short one has', async () => {
  await open('Stock list')
  const { edges } = await rowsInView()
  expect(edges).toHaveLength(1)
  await page.keyboard.press('End')
  await expect.poll(async () => (await rowsInView()).numbers.at(-1)).toBe('2999')
  await page.evaluate(`(async () => {
    for (const slice of [...document.querySelectorAll('.passage')].slice(0, 20)) {
      slice.scrollIntoView()
      await new Promise(requestAnimationFrame)
    }
  })()`)
  await expect.poll(async () => (await rowsInView()).edges).toEqual(edges)
  const { top = 0, ...left } = await rowsInView()
  await page.keyboard.press('j')
  await page.getByRole('heading', { name: 'Stock list' }).waitFor({ state: 'detached' })
  await page.keyboard.press('k')
  await expect.poll(rowsInView).toEqual({ ...left, top: expect.closeTo(top, 0) })
  await page.evaluate("getSelection().selectAllChildren(document.querySelector('.rich-table'))")
  await page.keyboard.press('Control+c')
  await expect.poll(copiedRows).toBe(stockList.length)
})

/** How many a spreadsheet would get. */
async function copiedRows(): Promise<number> {
  await page.context().grantPermissions(['clipboard-read'], { origin: new URL(page.url()).origin })
  const copied = await page.evaluate<string>(`navigator.clipboard.read()
    .then(([item]) => item.getType('text/html')).then((html) => html.text()).catch(() => '')`)
  return copied.split('<tr').length - 1
}

/*
 * Measures a large mailbox from two sides: what the user waits for, from the last key or click to
 * the frame with the new rows, and what the window waits for when it asks for a page of the list.
 * listFigures describes a search, a filter and a page turn as acts, and timesOf plays each of them
 * forth and back on the same page. A state of the list is recognised by the text of its top rows,
 * which timeUntil watches frame by frame.
 */
import type { Page } from 'playwright-core'
import { type Figure, type Group, median } from './figures.ts'
import { onMailScreen } from './mail-screen.ts'
import { scrollFigure } from './scroll-time.ts'

/** In more than 100,000 conversations. */
const MESSAGES = 240_000
const ROUNDS = 7

/** In the page. */
const TOP_ROWS = `[...document.querySelectorAll('.inbox-conversation')].slice(0, 15).map((row) => row.textContent).join()`

export default {
  title: 'The mail screen over 100,000 conversations',
  measure: () =>
    onMailScreen(MESSAGES, async (page) => {
      await page.getByRole('button', { name: 'Next' }).waitFor()
      return [
        ...(await listFigures(page)),
        ...(await pageFigures(page)),
        await scrollFigure(page, 'a frame while scrolling', '.conversation-list'),
      ]
    }),
} satisfies Group

/** Something that the user does to the list. The time runs from the last key or click. */
interface Act {
  readonly name: string
  readonly before?: () => Promise<void>
  readonly last: () => Promise<void>
  readonly back: () => Promise<void>
}

async function listFigures(page: Page): Promise<Figure[]> {
  const search = page.getByLabel('Search mail')
  const show = page.getByRole('group', { name: 'Show' })
  const acts: readonly Act[] = [
    {
      name: 'a search',
      // The text typed here is not timed. The last key completes "invoice 46", and the time runs
      // from that key.
      before: () => search.pressSequentially('invoice 4', { delay: 70 }),
      last: () => search.press('6'),
      back: () => search.fill(''),
    },
    {
      name: 'a filter',
      last: () => show.getByText('Unread').click(),
      back: () => show.getByText('All').click(),
    },
    {
      name: 'the next page',
      last: () => page.getByRole('button', { name: 'Next' }).click(),
      back: () => page.getByRole('button', { name: 'Previous' }).click(),
    },
  ]
  const figures: Figure[] = []
  for (const act of acts) {
    const value = median(await timesOf(page, act))
    figures.push({ name: `${act.name}, from the last key to the drawn list`, value, unit: 'ms', limit: 200 })
  }
  return figures
}

async function timesOf(page: Page, { before, last, back }: Act): Promise<number[]> {
  // An act has to change the top 15 rows. If start and goal were the same text, timeUntil would
  // find its goal at once and measure nothing.
  const start = await shownRows(page)
  await before?.()
  await last()
  // A first, untimed run shows which rows the act leads to. After a second they count as final and
  // become the goal of the timed rounds.
  await page.waitForTimeout(1000)
  const goal = await shownRows(page)
  const times: number[] = []
  while (times.length < ROUNDS) {
    // Each round begins in the state after the act, so it first goes back and waits until the old
    // rows show again.
    const returned = timeUntil(page, start)
    await back()
    await returned
    await page.waitForTimeout(500) // until it is counted, too
    await before?.()
    // The watch is set up before the last key and awaited after it, because its listeners have to
    // see that key or click.
    const time = timeUntil(page, goal)
    await last()
    times.push(await time)
  }
  await back()
  return times
}

/** Those at the top: how many there are below depends on the room that the count leaves. */
function shownRows(page: Page): Promise<string> {
  return page.evaluate(TOP_ROWS)
}

/** From the last key or click to the frame in which the page shows these rows. */
function timeUntil(page: Page, goal: string): Promise<number> {
  // Each keydown or click moves the start to the event's own time stamp, so a wait before the
  // handlers ran counts too. When the rows match, it resolves one frame later, after they could be
  // drawn.
  return page.evaluate(`new Promise((resolve) => {
    let startedAt = performance.now()
    for (const kind of ['keydown', 'click']) addEventListener(kind, (event) => { startedAt = event.timeStamp }, true)
    const look = () => {
      if (${TOP_ROWS} === ${JSON.stringify(goal)}) requestAnimationFrame(() => resolve(performance.now() - startedAt))
      else requestAnimationFrame(look)
    }
    look()
  })`)
}

/** What the store gives the window for each end of the list. */
async function pageFigures(page: Page): Promise<Figure[]> {
  // The offset is source text for the page, not a number. It is worked out once before the clock
  // starts, so asking for the mailbox count does not add to the times of the last page.
  const ask = (offset: string) =>
    page.evaluate<number[]>(`(async () => {
      const offset = ${offset}
      const times = []
      while (times.length < ${ROUNDS}) {
        const startedAt = performance.now()
        await tolvane.mailboxPage({ offset })
        times.push(performance.now() - startedAt)
      }
      return times
    })()`)
  return [
    { name: 'the first page, as the window gets it', value: median(await ask('0')), unit: 'ms', limit: 100 },
    {
      name: 'the last page, as the window gets it',
      value: median(await ask('await tolvane.mailboxCount() - 200')),
      unit: 'ms',
      limit: 100,
    },
  ]
}

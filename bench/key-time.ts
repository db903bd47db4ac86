/*
 * Times key presses in two text fields that hold the same text: a plain textarea put into the page
 * here, and the field under test. keyFigures adds the plain one, then keyTime fills each and
 * presses in it. The median of the plain field sets the limit for the other, so a slow machine
 * raises both.
 */
import type { Page } from 'playwright-core'
import { type Figure, median } from './figures.ts'

const KEYS = 50

/** How long the page takes to draw a key in that field, beside one that nothing listens to. Both hold the text already. */
export async function keyFigures(page: Page, field: string, text: string, name: string): Promise<Figure[]> {
  const size = `${Math.ceil(text.length / 1000)} KB`
  await page.locator(field).evaluate((element) => {
    const bare = element.ownerDocument.createElement('textarea')
    bare.className = `${element.className} bare`
    bare.style.cssText = `position: fixed; width: ${element.clientWidth}px; height: ${element.clientHeight}px`
    element.ownerDocument.body.append(bare)
  })
  const bare = await keyTime(page, '.bare', text)
  const value = await keyTime(page, field, text)
  // The bare figure has no limit of its own. If it is 1.3 ms, the other field gets ceil(1.3 + 4) =
  // 6 ms.
  return [
    { name: `a key in a bare text field with ${size}`, value: bare, unit: 'ms' },
    { name: `a key in ${name} of ${size}`, value, unit: 'ms', limit: Math.ceil(bare + 4) },
  ]
}

async function keyTime(page: Page, field: string, text: string): Promise<number> {
  await page.locator(field).fill(text)
  // The loop runs inside the page, so the time for messages between the bench and the browser is
  // not counted.
  return median(
    await page.evaluate<number[]>(`Array.from({ length: ${KEYS} }, () => {
      const field = document.querySelector('${field}')
      field.focus()
      const startedAt = performance.now()
      document.execCommand('insertText', false, 'x')
      field.getBoundingClientRect() // lays the page out
      return performance.now() - startedAt
    })`),
  )
}

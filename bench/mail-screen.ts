import type { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { onFullApp } from './full-app.ts'

/** Measures in the built application's window, which lists all mail of a mailbox with so many messages. */
export function onMailScreen<Result>(
  messages: number,
  measure: (page: Page, app: TestApp) => Promise<Result>,
): Promise<Result> {
  return onFullApp(messages, async (page, app) => {
    await page.locator('[data-item=mail]').click()
    await page.getByRole('button', { name: 'All mail' }).click()
    return measure(page, app)
  })
}

import { mkdirSync } from 'node:fs'
import path from 'node:path'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { fillProfile } from './full-profile.ts'

/** Measures in the built application's window, which lists all mail of a mailbox with so many messages. */
export async function onMailScreen<Result>(
  messages: number,
  measure: (page: Page, app: TestApp) => Promise<Result>,
): Promise<Result> {
  const app = new TestApp(path.join(import.meta.dirname, '../app/dist'))
  try {
    const profile = app.desktop.path('userData')
    mkdirSync(profile)
    fillProfile(profile, messages)
    await app.start()
    const page = await app.mainPage()
    await page.locator('[data-item=mail]').click()
    await page.getByRole('button', { name: 'All mail' }).click()
    return await measure(page, app)
  } finally {
    await app.end()
  }
}

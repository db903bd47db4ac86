import { mkdirSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { type Db, openStore } from '@tolvane/core/db/store.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import type { Page } from 'playwright-core'
import { fillProfile } from './full-profile.ts'

/** Measures in the built application's window, with so many messages in the store. `change` has that before the start. */
export async function onFullApp<Result>(
  messages: number,
  measure: (page: Page, app: TestApp) => Promise<Result>,
  change?: (db: Db) => void,
): Promise<Result> {
  const app = new TestApp(path.join(import.meta.dirname, '../app/dist'))
  try {
    const profile = app.desktop.path('userData')
    mkdirSync(profile)
    fillProfile(profile, messages)
    if (change) changeStore(profile, change)
    await app.start()
    return await measure(await app.mainPage(), app)
  } finally {
    await app.end()
  }
}

function changeStore(profile: string, change: (db: Db) => void): void {
  const key = readFileSync(path.join(profile, 'store.key.dev-insecure'), 'utf8')
  const db = openStore({ file: path.join(profile, 'tolvanemail.db'), key })
  db.transaction(change)(db)
  db.close()
}

/** From the next click to the frame in which it is so. */
export function timeUntil(page: Page, isSo: string): Promise<number> {
  return page.evaluate(`new Promise((resolve) => {
    let clickedAt = Infinity
    addEventListener('click', ({ timeStamp }) => { clickedAt = timeStamp }, { capture: true, once: true })
    const look = () => {
      if (clickedAt < Infinity && ${isSo}) requestAnimationFrame(() => resolve(performance.now() - clickedAt))
      else requestAnimationFrame(look)
    }
    look()
  })`)
}

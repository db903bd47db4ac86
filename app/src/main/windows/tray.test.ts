import { openStore } from '@tolvane/core/db/store.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { choose, FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { beforeEach, expect, test } from 'vitest'
import { TrayController, type TrayCounts, trayCounts } from './tray.ts'

let desktop: FakeDesktop
let counts: TrayCounts
let outside: ReturnType<typeof fakeOutside>

beforeEach(() => {
  desktop = new FakeDesktop('/nowhere')
  counts = { awaitingYou: 0, held: 0 }
  outside = fakeOutside(desktop)
})

async function startedTray(): Promise<TrayController> {
  const tray = new TrayController(outside, () => counts)
  await tray.start()
  return tray
}

test.each([
  [{ awaitingYou: 0, held: 0 }, 'TolvaneMail · nothing awaiting you', 'Triage queue'],
  [{ awaitingYou: 5, held: 0 }, 'TolvaneMail · 5 awaiting you', 'Triage queue'],
  [{ awaitingYou: 7, held: 2 }, 'TolvaneMail · 7 awaiting you (2 held)', 'Triage queue (2 held)'],
])('with %o it reads "%s"', async (now, summary, queue) => {
  await startedTray()
  counts = now
  await outside.clock.advance(60_000)
  expect(desktop.tray?.toolTip).toBe(summary)
  expect(desktop.badge).toBe(now.awaitingYou)
  const labels = desktop.tray?.menu.flatMap((item) => ('label' in item ? item.label : []))
  expect(labels).toEqual([summary, 'Daily brief', queue, 'Open at login', 'Quit TolvaneMail'])
})

test('its menu opens views and changes whether the application opens at login', async () => {
  await startedTray()
  const items = desktop.tray?.menu ?? []
  choose(items, 'Open at login')
  expect(desktop.loginItem.opensAtLogin()).toBe(true)
  choose(items, 'Daily brief')
  expect(desktop.windows.all().map(({ hash }) => hash)).toEqual(['brief'])
  choose(items, 'Triage queue')
  await expect.poll(() => desktop.windows.all().map(({ hash }) => hash)).toEqual(['triage'])
  counts = { awaitingYou: 1, held: 1 } // it has no tab of its own
  await outside.clock.advance(60_000)
  choose(desktop.tray?.menu ?? [], 'Triage queue (1 held)')
  await expect.poll(() => desktop.windows.all().map(({ hash }) => hash)).toEqual(['triage/all'])
})

test('an icon that comes after the end goes at once', async () => {
  const tray = new TrayController(outside, () => counts)
  const starting = tray.start()
  tray.stop()
  await starting
  expect(desktop.tray).toBeNull()
})

test('what waits is counted once, and not at all if the user wants no count', () => {
  const db = openStore({ file: ':memory:' })
  const triage = new TriageRepo(db)
  const settings = new SettingsRepo(db)
  const thread = db.prepare("INSERT INTO thread (id, account_id, subject, message_count) VALUES (?, 'a', 'Hello', 1)")
  db.exec("INSERT INTO account (id, email, connected_at) VALUES ('a', 'ana@example.com', '2027-01-01')")
  for (const [id, category, held] of [
    ['t1', 'needs_decision', true],
    ['t2', 'needs_reply', false],
    ['t3', 'fyi', false],
  ] as const) {
    thread.run(id)
    triage.classify({ threadId: id, category, urgencyScore: 50, confidence: 0.9, held })
  }
  expect(trayCounts(triage, settings)).toEqual({ awaitingYou: 2, held: 1 })
  settings.setNotifications({ trayBadge: false })
  expect(trayCounts(triage, settings)).toEqual({ awaitingYou: 0, held: 0 })
})

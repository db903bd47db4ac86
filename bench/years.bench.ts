import { mkdtempSync, rmSync, symlinkSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { localDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { BriefRepo } from '@tolvane/core/repos/agents/briefs.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import { msSince, threadMs, threadTime } from '@tolvane/testkit/thread-time.ts'
import type { Page } from 'playwright-core'
import { drainAgents } from '../app/src/main/agents/drain-agents.ts'
import { QUEUE_AGENTS } from '../app/src/main/agents/queue-agents.ts'
import { boot, type Services } from '../app/src/main/boot.ts'
import { allHandlers } from '../app/src/main/ipc/all-handlers.ts'
import { type Figure, type Group, median } from './figures.ts'
import { InstantModel } from './instant-model.ts'
import { longMail } from './much-mail.ts'
import { usedProfile } from './used-profile.ts'

const ROUNDS = 7
const NEW_MESSAGES = 50
const CALL_MS = 100
const REFRESH_MS = 300

export default {
  title: 'After a change in a mailbox that has been used for years',
  async measure(messages) {
    const profile = usedProfile(messages)
    const ofCalls = await processFigures(profile)
    return [...(await windowFigures(profile)), ...ofCalls]
  },
} satisfies Group

/** What a change costs the process by all that the window asks after it. */
async function windowFigures(profile: string): Promise<Figure[]> {
  const app = new TestApp(path.join(import.meta.dirname, '../app/dist'))
  try {
    useProfile(app.desktop, profile)
    await app.start()
    const page = await app.mainPage()
    const figure = async (name: string, costs: Promise<readonly number[]>) => ({
      name,
      value: median(await costs),
      unit: 'ms',
      limit: REFRESH_MS,
    })
    return [
      await figure('all that a window asks, in the Inbox', undoneInInbox(page)),
      await figure('the same in Triage', doneInTriage(page)),
    ]
  } finally {
    await app.end()
  }
}

async function undoneInInbox(page: Page): Promise<number[]> {
  const costs: number[] = []
  await page.locator('[data-item=mail]').click()
  const row = page.locator('.inbox-conversation__open').first()
  const threadId = JSON.stringify(await row.getAttribute('data-thread-id'))
  while (costs.length < ROUNDS) {
    await page.evaluate(`tolvane.markThreadUnread(${threadId}, true)`)
    await page.keyboard.press('Control+k')
    await page.keyboard.type('undo')
    await page.getByText('Undo: ').waitFor()
    await quiet()
    costs.push(await costOf(() => page.keyboard.press('Enter')))
    await page.keyboard.press('Escape')
  }
  return costs
}

async function doneInTriage(page: Page): Promise<number[]> {
  const costs: number[] = []
  await page.locator('[data-item=triage]').click()
  while (costs.length < ROUNDS) {
    await page.locator('.triage-row').first().focus()
    await quiet()
    costs.push(await costOf(() => page.keyboard.press('d')))
  }
  return costs
}

/** The processor time of this thread until it has nothing more to do. */
async function costOf(act: () => Promise<void>): Promise<number> {
  const before = threadTime()
  await act()
  await quiet()
  return msSince(before)
}

async function quiet(): Promise<void> {
  let before: NodeJS.CpuUsage
  do {
    before = threadTime()
    await setTimeout(500)
  } while (msSince(before) > 20)
}

/** What single calls cost when something was written since the last one, and what the agents cost. */
async function processFigures(profile: string): Promise<Figure[]> {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-bench-'))
  const desktop = new FakeDesktop(folder)
  const model = new InstantModel()
  console.debug = () => {} // the log of all passes
  try {
    useProfile(desktop, profile)
    let services: Services | undefined
    const openingMs = threadMs(() => {
      services = boot({ ...fakeOutside(desktop), adapters: { 'codex-cli': model } })
    })
    if (!services) throw new Error('The store was not opened.')
    return [
      {
        name: `the agents after ${NEW_MESSAGES} new mails, all steps`,
        value: await agentsMs(services, model),
        unit: 'ms',
      },
      ...(await callFigures(services)),
      { name: 'opening the store', value: openingMs, unit: 'ms' },
    ]
  } finally {
    await desktop.lifecycle.quit()
    rmSync(folder, { recursive: true })
  }
}

function useProfile(desktop: FakeDesktop | TestApp['desktop'], profile: string): void {
  desktop.secrets.missing = 'The key of a kept store lies beside it.'
  symlinkSync(profile, desktop.path('userData'))
}

async function agentsMs(services: Services, model: InstantModel): Promise<number> {
  const lastRow = services.db.prepare<[], number>('SELECT max(rowid) FROM message').pluck().get() ?? 0
  const costs: number[] = []
  while (costs.length < ROUNDS) {
    bringNewMail(services)
    const thoughtMs = model.thoughtMs
    const cost = await costOf(() => drainAgents(services, 'sync'))
    costs.push(cost - (model.thoughtMs - thoughtMs))
  }
  removeMailBehind(services.db, lastRow)
  return median(costs)
}

function bringNewMail({ db, accounts }: Services): void {
  const accountId = accounts.primary()?.id ?? ''
  const seed = Date.now() // other mail than before
  const mail: Iterable<MessageInput> = longMail(madeUpMail(NEW_MESSAGES, { accountId, seed, newest: new Date() }))
  new MailMirror(db).upsertMessages([...mail])
}

/** With all that the agents have made of it, or the next run would find more of that. */
function removeMailBehind(db: Db, lastRow: number): void {
  const threadIds = db.prepare<[number], string>('SELECT DISTINCT thread_id FROM message WHERE rowid > ?').pluck()
  const ids = JSON.stringify(threadIds.all(lastRow))
  for (const rows of ['task WHERE thread_id', 'compose_draft WHERE thread_id', 'thread WHERE id']) {
    db.prepare(`DELETE FROM ${rows} IN (SELECT value FROM json_each(?))`).run(ids)
  }
}

async function callFigures(services: Services): Promise<Figure[]> {
  const { db } = services
  const { brief, storeStatus, draftCounts, agentStats, triageCounts, mailboxCount } = allHandlers(services)
  new BriefRepo(db).save({
    forDate: localDay(new Date()),
    narrative: 'A full day.',
    tilesJson: '{}',
    messagesRead: NEW_MESSAGES,
    generatedAt: new Date().toISOString(),
  })
  const calls: Readonly<Record<string, () => unknown>> = {
    brief,
    storeStatus,
    draftCounts,
    'agentStats of the Reviewer': () => agentStats('reviewer'),
    "the Tasker's queue": () => QUEUE_AGENTS.tasker.queue(db, QUEUE_AGENTS.tasker.passSize),
    triageCounts,
    "the Inbox's count": () => mailboxCount({ locationId: 'inbox' }),
  }
  const figures: Figure[] = []
  for (const [name, call] of Object.entries(calls)) {
    const costs: number[] = []
    while (costs.length < ROUNDS) {
      changeOneThread(db)
      const before = threadTime()
      await call()
      costs.push(msSince(before))
    }
    figures.push({ name, value: median(costs), unit: 'ms', limit: CALL_MS })
  }
  return figures
}

/** What was remembered of the state before doesn't hold any more. */
function changeOneThread(db: Db): void {
  db.exec(`
    UPDATE thread SET marked_unread_at = iif(marked_unread_at IS NULL, last_message_at, NULL)
     WHERE id = (SELECT id FROM thread ORDER BY last_message_at DESC LIMIT 1)
  `)
}

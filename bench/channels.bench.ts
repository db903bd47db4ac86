/*
 * Finds the calls of a window that hold up the main thread longest or answer last, on a store of
 * 100,000 messages. The app starts on a filled profile in this process, while the provider's
 * mailbox runs in a worker. everydayCosts asks through the first window and records a Cost for
 * each measured piece of work, from which figures keeps the worst of each name. The calls run one
 * after another, because overlapping ones would share the thread and blur whose time it was. Early
 * calls connect and sync the mailbox that later ones read and change.
 */
import { execFileSync } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import { systemClock } from '@tolvane/core/clock.ts'
import { encode } from '@tolvane/desktop/page/plain-data.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { freePort } from '@tolvane/testkit/loopback-ports.ts'
import { fetchThrough } from '@tolvane/testkit/loopback-service.ts'
import { startApp } from '../app/src/main/start.ts'
import type { TolvaneCalls } from '../app/src/shared/bridge.ts'
import { CHANNEL } from '../app/src/shared/channels.ts'
import type { Figure, Group } from './figures.ts'
import type { GraphMailbox } from './graph-mailbox.ts'
import { Turns } from './turns.ts'

const MESSAGES = 100_000
/** That wait at the provider for the first pass. */
const NEW_MESSAGES = 2000
const SHOWN = 10
const FILLING = path.join(import.meta.dirname, 'fill-long-profile.ts')

interface Cost {
  /** A channel, or what else was done. */
  readonly name: string
  /** The longest that the main thread answered nobody, in its own processor time. */
  readonly blockMs: number
  readonly answerMs: number
}

export default {
  title: `What windows can ask, at ${MESSAGES.toLocaleString('en')} messages of 4 KB`,
  async measure() {
    const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-bench-'))
    const service = new Worker(path.join(import.meta.dirname, 'graph-mailbox.ts'), {
      workerData: { messages: NEW_MESSAGES, seed: 2 },
    })
    const desktop = new FakeDesktop(folder)
    try {
      // Only synchronous code runs between the worker's start and this line, so its message can't
      // arrive before anyone listens.
      const [{ port }]: GraphMailbox[] = await once(service, 'message')
      // The sign-in page goes to the worker, which opens it there, so this has to be in place
      // before connectMailbox is asked.
      desktop.openBrowser = async (url) => service.postMessage(url)
      mkdirSync(desktop.path('userData'))
      execFileSync(process.execPath, [FILLING, desktop.path('userData'), String(MESSAGES)])
      process.env.TOLVANE_MS_REDIRECT_PORT = String(await freePort())
      process.env.TOLVANE_MS_CLIENT_ID = '11111111-2222-3333-4444-555555555555'
      process.env.TOLVANE_MS_TENANT_ID = 'organizations'
      desktop.dialogs.fileToSave = path.join(folder, 'mine.tolvanebackup')
      await startApp({ desktop, fetch: fetchThrough(port), clock: systemClock })
      return figures(await everydayCosts(desktop))
    } finally {
      await desktop.lifecycle.quit()
      await service.terminate()
      rmSync(folder, { recursive: true })
    }
  },
} satisfies Group

/** Each channel by its most expensive call. */
function figures(costs: readonly Cost[]): Figure[] {
  // Sorted upwards, the Map keeps the last entry of a name and so its dearest: 12, 30 and 7 ms for
  // mailboxPage become 7, 12, 30, and 30 stays. A name keeps the place of its first entry, though,
  // hence the second sort, downwards, before the cut to ten.
  const worst = (cost: 'blockMs' | 'answerMs') =>
    [...new Map(costs.toSorted((a, b) => a[cost] - b[cost]).map((each) => [each.name, each])).values()]
      .sort((a, b) => b[cost] - a[cost])
      .slice(0, SHOWN)
  return [
    ...worst('blockMs').map(({ name, blockMs }) => ({ name: `${name} blocks`, value: blockMs, unit: 'ms', limit: 50 })),
    ...worst('answerMs').map(({ name, answerMs }) => ({ name: `${name} answers after`, value: answerMs, unit: 'ms' })),
  ]
}

/** Asks all that grows with the mailbox, in ordinary and in awkward ways. */
async function everydayCosts(desktop: FakeDesktop): Promise<Cost[]> {
  const [window] = desktop.windows.all()
  const costs: Cost[] = []

  async function measured<Result>(name: string, work: () => Promise<Result>): Promise<Result> {
    const turns = new Turns()
    const startedAt = performance.now()
    const result = await work()
    const answerMs = performance.now() - startedAt
    // answerMs is already taken; the pause lets work that the call left behind still count as a
    // block.
    await setTimeout(5)
    turns.end()
    costs.push({ name, blockMs: turns.longestMs, answerMs })
    return result
  }
  // Asks without recording a cost, so that a longer piece of work can ask several times under one
  // name.
  async function answer<Name extends keyof TolvaneCalls>(name: Name, ...args: Parameters<TolvaneCalls[Name]>) {
    const value = (await window?.ask(CHANNEL[name], args)) as Awaited<ReturnType<TolvaneCalls[Name]>>
    encode(value) // as the page gets it
    return value
  }
  const ask = <Name extends keyof TolvaneCalls>(name: Name, ...args: Parameters<TolvaneCalls[Name]>) =>
    measured(name, () => answer(name, ...args))

  for (const folder of ['inbox', 'sent']) await ask('setFolderWatched', folder, false) // the provider has other mail
  await ask('connectMailbox', 'microsoft')
  // The polling goes through answer rather than ask, or each look at connectionStatus would become
  // a Cost of its own. Its time still counts towards this pass.
  await measured('a pass of the sync', async () => {
    while ((await answer('connectionStatus')).sync.running) await setTimeout(50)
  })

  const locations = await ask('mailLocations')
  for (const search of ['e', 'th', 'supplier contract', 'unheard-of']) {
    await ask('mailboxPage', { search })
    await ask('mailboxCount', { search })
    await ask('searchMail', search)
  }
  for (const sort of ['date_asc', 'sender_asc', 'unread_first'] as const) await ask('mailboxPage', { sort })
  for (const locationId of ['@archive', ...locations.map(({ id }) => id)]) {
    await ask('mailboxPage', { locationId, sort: 'subject_desc' })
    await ask('mailboxCount', { locationId })
  }
  // Far past the end, as the store holds about a tenth of that.
  await ask('mailboxPage', { offset: 1_000_000 })
  await ask('mailboxCapabilities')
  await ask('recentMail', 1000, { route: 'branch:Harbour' })
  await ask('recentMailCount')
  await ask('board', 1000)
  await ask('routeCounts')
  await ask('triageQueue', 'all', 1000)
  await ask('triageCounts')
  await ask('tasks')
  await ask('calendarRange', { startDay: '2026-12-01', endDay: '2027-02-01', includeCompleted: true })
  await ask('storeStatus')
  await ask('backupStore', 'correct horse')
  await ask('backfillState')

  // The filled profile calls its own inbox 'inbox', so the second condition leaves the one that
  // came with the connected mailbox.
  const inbox = locations.find(({ id, systemRole }) => systemRole === 'inbox' && id !== 'inbox')
  const conversations = await ask('mailboxPage', { locationId: inbox?.id })
  const conversationIds = conversations.map(({ threadId }) => threadId)
  for (const id of conversationIds.slice(0, 20)) await ask('threadMessages', id)
  // These conversations were listed from the connected mailbox's inbox, so the provider has the
  // messages that are to be marked as read.
  await ask('mutateMailbox', { kind: 'conversations', conversationIds }, { kind: 'set-read', read: true })
  await ask('hydrateMailboxPage', { search: 'contract' })
  await ask('preflightMailbox', { search: 'contract' })
  return costs
}

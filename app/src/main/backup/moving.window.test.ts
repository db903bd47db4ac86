/*
 * Plays a whole move between two launched applications that share a fake mail server and one
 * backup file. The first syncs and backs up while more mail arrives; the second restores, restarts
 * and is asked what it kept. Mails come across with the backup, but the sign-in doesn't, so the
 * user has to connect again there.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { AppMachine } from '@tolvane/testkit/app-process.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { expect, onTestFinished, test } from 'vitest'

const MAILS = 300

const COUNT = 'tolvane.recentMailCount({ includeHidden: true })'
const SYNC = 'tolvane.connectionStatus().then(({ sync }) => sync)'
const SAVE_IDS = `tolvane.saveGraphConfig('11111111-2222-3333-4444-555555555555', 'organizations')`
const CONNECT = `tolvane.connectMailbox('microsoft')`
const BACK_UP = `tolvane.backupStore('correct horse')`
const RESTORE = `tolvane.restoreStore('correct horse')`

test('a workspace moves to a second machine, whose user then signs in there', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'moving-'))
  const file = path.join(folder, 'mine.tolvanebackup')
  const graph = await FakeGraph.start()
  const arrive = (count: number) => {
    for (let number = 0; number < count; number++) graph.mailbox.add({ subject: `Offer ${number}` })
  }
  arrive(MAILS)
  const [first, second] = [new AppMachine(graph), new AppMachine(graph)]
  onTestFinished(async () => {
    for (const machine of [first, second]) await machine.remove()
    await graph.close()
    rmSync(folder, { recursive: true })
  })

  const old = await first.launch({ file })
  await old.ask(SAVE_IDS)
  await old.ask(CONNECT)
  await expect.poll(() => old.ask(COUNT)).toBe(MAILS)
  arrive(MAILS)
  // Polling starts before the backup and is awaited only after it, so that mails are stored while
  // the copy is made.
  const arrival = expect.poll(() => old.ask(`tolvane.syncNow().then(() => ${COUNT})`)).toBe(2 * MAILS)
  expect(await old.ask(BACK_UP)).toEqual({ status: 'created', fileName: 'mine.tolvanebackup' })
  await arrival
  await old.quit()

  const next = await second.launch({ file })
  expect(await next.ask(RESTORE)).toEqual({ status: 'restarting', fileName: 'mine.tolvanebackup' })
  // The restore ends the application itself. The next launch has to wait for that, since the
  // staged store takes its place only at a start.
  expect(await next.ended).toEqual([0, null])

  const restored = await second.launch()
  // The backup holds one moment of a running sync: at least the first 300 mails, and perhaps some
  // of the later 300.
  expect(await restored.ask(COUNT)).toBeGreaterThanOrEqual(MAILS)
  expect(await restored.ask(SYNC)).toMatchObject({
    requiresReconnect: true,
    lastError: expect.stringContaining('Outlook is not configured'),
  })
  await restored.ask(SAVE_IDS)
  await expect
    .poll(() => restored.ask(SYNC))
    .toMatchObject({
      requiresReconnect: true,
      lastError: expect.stringContaining('Outlook authorization needs to be renewed.'),
    })
  await restored.ask(CONNECT)
  // The sync fetches what the backup missed and adds no restored mail twice, so the count ends at
  // exactly 600.
  await expect.poll(() => restored.ask(COUNT)).toBe(2 * MAILS)
  await restored.quit()
})

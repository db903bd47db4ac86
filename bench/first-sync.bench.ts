/*
 * Syncs a whole mailbox into an empty store and measures how fast it goes and how long it holds up
 * the event loop. The mailbox lives in a worker and tells its port, token and address in one
 * message; the client built from these feeds SyncService, which writes to a database in a
 * temporary folder. The account is connected and its folders are discovered before runOnce, and
 * the delay monitor runs only around that call, so this preparation is not in the figures.
 */
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { Worker } from 'node:worker_threads'
import { openStore } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { GraphMailSource } from '@tolvane/graph/graph-mail-source.ts'
import { fetchThrough } from '@tolvane/testkit/loopback-service.ts'
import { SyncService } from '../app/src/main/mailbox/sync-service.ts'
import type { Group } from './figures.ts'
import type { GraphMailbox } from './graph-mailbox.ts'

const MESSAGES = 20_000

export default {
  title: `First sync of ${MESSAGES.toLocaleString('en')} messages`,
  async measure() {
    const worker = new Worker(path.join(import.meta.dirname, 'graph-mailbox.ts'), {
      workerData: { messages: MESSAGES, seed: 1 },
    })
    const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-bench-'))
    const db = openStore({ file: path.join(folder, 'mail.db'), key: 'bench' })
    try {
      const [{ port, accessToken, address }]: GraphMailbox[] = await once(worker, 'message')
      const client = new GraphClient({ token: async () => accessToken, fetch: fetchThrough(port) })
      const sync = new SyncService({ db, source: new GraphMailSource(client), journal: new Journal(db) })
      await sync.discoverFolders(new AccountRepo(db).connect({ email: address }).id)

      const delay = monitorEventLoopDelay({ resolution: 1 })
      delay.enable()
      const report = await sync.runOnce()
      delay.disable()
      // A sync that stops early could look fast, so a missing report or a wrong count ends the run
      // without figures.
      if (report?.upserted !== MESSAGES)
        throw new Error(`The sync stored ${report?.upserted} messages: ${sync.status.lastError}`)
      // 20,000 messages in 8,000 ms give 2,500 a second. The monitor counts in nanoseconds, so a
      // max of 48,000,000 is 48 ms.
      return [
        { name: 'messages a second', value: MESSAGES / (report.durationMs / 1000), unit: '/s' },
        { name: 'longest block of the event loop', value: delay.max / 1e6, unit: 'ms', limit: 50 },
      ]
    } finally {
      db.close()
      rmSync(folder, { recursive: true })
      await worker.terminate()
    }
  },
} satisfies Group

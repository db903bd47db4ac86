/*
 * Fills one encrypted store in batches and measures it at 10,000 and again at 100,000 messages.
 * measureGrowing times the writing and what the event loop does right after it, has the threads
 * judged, and then lets readFigures time the queries of the mailbox, the search and the triage on
 * what is there. Most read figures are medians of five runs, or the slowest of several such
 * medians. The store lies in a temporary folder that is removed at the end, even after a failure.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { type Db, openStore } from '@tolvane/core/db/store.ts'
import type { MessageInput } from '@tolvane/core/mail-source.ts'
import { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { type MailboxQuery, MailboxRepo, type MailSort } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'
import { type Figure, type Group, median } from './figures.ts'
import { judge, longMail } from './much-mail.ts'

/**
 * These have to ascend and be multiples of BATCH, since the store only grows, and by whole
 * batches.
 */
const SIZES = [10_000, 100_000]
const BATCH = 100

const SORTS: readonly MailSort[] = [
  'date_desc',
  'date_asc',
  'sender_asc',
  'sender_desc',
  'subject_asc',
  'subject_desc',
  'unread_first',
  'read_first',
  'attachments_first',
  'no_attachments_first',
]

/**
 * The empty filter has to stay first: the figure for the middle page takes the first ten
 * combinations to be those without a filter.
 */
const FILTERS: readonly MailboxQuery[] = [
  {},
  { locationId: 'inbox' },
  { locationId: '@archive' },
  { read: 'unread' },
  { read: 'read' },
  { attachments: 'with' },
  { attachments: 'without' },
  { tracked: 'tracked' },
  { tracked: 'untracked' },
  { route: 'branch:Harbour' },
  { search: 'supplier contract' },
  { locationId: 'inbox', read: 'read', tracked: 'tracked', search: 'contract' },
]

export default {
  title: 'The encrypted store, with messages of 4 KB',
  async measure() {
    const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-bench-'))
    const db = openStore({ file: path.join(folder, 'store.db'), key: 'bench' })
    try {
      return await measureGrowing(db)
    } finally {
      // The database is closed before its folder is removed, so no file in it is still open.
      db.close()
      rmSync(folder, { recursive: true })
    }
  },
} satisfies Group

/** One store that grows from size to size. */
async function measureGrowing(db: Db): Promise<Figure[]> {
  const accounts = new AccountRepo(db)
  const { id: accountId } = accounts.connect({ email: 'robin.falk@tolvane.example' })
  accounts.upsertFolders(accountId, [
    { id: 'inbox', displayName: 'Inbox', wellKnown: 'inbox', watched: true },
    { id: 'sent', displayName: 'Sent', wellKnown: 'sentitems', watched: true },
  ])
  // Made for the largest size but produced on demand. Both sizes draw from this one generator, so
  // the second goes on where the first stopped.
  const mail = longMail(madeUpMail(Math.max(...SIZES), { accountId, newest: new Date() }))
  const figures: Figure[] = []
  let stored = 0
  for (const size of SIZES) {
    const writing: number[] = []
    const tidying: number[] = []
    // The count carries over from size to size: the first takes 100 batches, the second another
    // 900.
    for (; stored < size; stored += BATCH) {
      const batch = Array.from({ length: BATCH }, () => mail.next().value as MessageInput) // as many as were ordered
      writing.push(milliseconds(() => new MailMirror(db).upsertMessages(batch)))
      const writtenAt = performance.now()
      // Gives way to the event loop once, so that work which the write left for later can run. The
      // time until control comes back is the step after the batch.
      await setImmediate()
      tidying.push(performance.now() - writtenAt)
    }
    judge(db)
    // Only the last 50 batches count, those written when the store had nearly reached this size.
    // For 10,000 messages that is the second half.
    const ofThisSize = [
      { name: `a batch of ${BATCH} stored`, value: median(writing.slice(-50)), unit: 'ms', limit: 50 },
      { name: 'the step after it', value: median(tidying.slice(-50)), unit: 'ms', limit: 50 },
      ...readFigures(db, accountId),
    ]
    figures.push(...ofThisSize.map((figure) => ({ ...figure, name: `${size.toLocaleString('en')}: ${figure.name}` })))
  }
  return figures
}

function readFigures(db: Db, accountId: string): Figure[] {
  const mailbox = () => new MailboxRepo(db) // a new one each time, because it remembers what it last searched and counted
  const mail = new MailRepo(db)
  const triage = new TriageRepo(db)
  // 12 filters with 10 sort orders each make 120 queries, ordered by filter first.
  const pages = FILTERS.flatMap((filter) => SORTS.map((sort) => ({ ...filter, sort })))
  // Takes the median for each query and then the largest of them, so one slow run does not decide
  // the figure, but one slow query does.
  const slowest = (queries: readonly MailboxQuery[], read: (query: MailboxQuery) => unknown) =>
    Math.max(...queries.map((query) => medianOf(() => read(query))))
  // Counted without a filter, so it is the middle only for the unfiltered queries that use it. A
  // count of 7,001 gives offset 3,500.
  const halfway = Math.floor(mailbox().count(accountId) / 2)
  return [
    { name: 'the first page by date', value: medianOf(() => mailbox().browse(accountId)), unit: 'ms', limit: 20 },
    {
      name: `the slowest of ${pages.length} first pages`,
      value: slowest(pages, (query) => mailbox().browse(accountId, query)),
      unit: 'ms',
      limit: 100,
    },
    {
      name: 'the slowest page in the middle',
      value: slowest(pages.slice(0, SORTS.length), (query) =>
        mailbox().browse(accountId, { ...query, offset: halfway }),
      ),
      unit: 'ms',
      limit: 100,
    },
    {
      name: `the slowest of ${FILTERS.length} counts`,
      value: slowest(FILTERS, (query) => mailbox().count(accountId, query)),
      unit: 'ms',
      limit: 100,
    },
    {
      name: 'a search of two words',
      value: medianOf(() => new MailRepo(db).search('supplier contract')),
      unit: 'ms',
      limit: 100,
    },
    { name: 'the triage queue', value: medianOf(() => triage.queue()), unit: 'ms', limit: 100 },
    { name: 'the triage counts', value: medianOf(() => triage.counts()), unit: 'ms', limit: 100 },
    { name: "the Reviewer's queue", value: medianOf(() => mail.unclassifiedThreads()), unit: 'ms', limit: 100 },
  ]
}

/**
 * The work has to be synchronous: milliseconds does not await it, and a promise would be timed
 * only until it was returned.
 */
function medianOf(work: () => unknown): number {
  return median(Array.from({ length: 5 }, () => milliseconds(work)))
}

function milliseconds(work: () => unknown): number {
  const startedAt = performance.now()
  work()
  return performance.now() - startedAt
}

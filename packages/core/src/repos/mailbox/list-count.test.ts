/*
 * Checks that a count kept range by range stays right while mail changes, and that long counts and
 * sorts can be done in steps. The mailboxes are generated in SQL and hold more threads than the
 * 5000 of one range, so a count needs several steps. One test compares the kept count with that of
 * a new repository after each change; the others drive the generators by hand and change the data
 * or count another list between two steps.
 */
import { emptyMailbox } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import type { Db } from '../../db/store.ts'
import { TriageRepo } from '../agents/triage.ts'
import { MailMirror } from '../mail/mail-mirror.ts'
import { AccountRepo } from './accounts.ts'
import { type MailboxQuery, MailboxRepo } from './mailbox.ts'

const ACCOUNT = 'account-1'
/** The last is a label, of which a message's own row says nothing. */
const PLACES = ['inbox', 'archive', 'receipts']
const JUDGEMENT = { category: 'fyi', urgencyScore: 1, confidence: 1 } as const

/** Of so many threads, of one message each, that none of them is counted or sorted in one go. */
function longMailbox(threads: number): Db {
  const db = emptyMailbox()
  const folders = PLACES.slice(0, 2).map((id) => ({ id, displayName: id, wellKnown: id, watched: true }))
  new AccountRepo(db).upsertFolders(ACCOUNT, folders)
  // The row number decides where a mail lies: for t10001, row 1, 1 % 4 is 1, so the Inbox; row 4
  // gives 0, the archive; rows 2 and 3 lie nowhere. Sender names are scattered, as row 1 gets 7919
  // and row 2 gets 15838 % 10007 = 5831, and repeat after 10007 rows, so long lists have ties. Ids
  // have five digits throughout, so they sort as text as they do by number.
  db.exec(`
    INSERT INTO mail_location (id, account_id, remote_id, kind, display_name, system_role)
      SELECT value, '${ACCOUNT}', value, 'label', value, value FROM json_each('${JSON.stringify(PLACES)}');
    WITH RECURSIVE number (value) AS (SELECT 10001 UNION ALL SELECT value + 1 FROM number WHERE value < 10000 + ${threads})
    INSERT INTO thread (id, account_id, message_count, last_message_at, tracked)
      SELECT 't' || value, '${ACCOUNT}', 1, value, value % 5 < 3 FROM number;
    INSERT INTO message (id, thread_id, account_id, subject, from_name, received_at, is_read, ingested_at)
      SELECT 'm' || id, id, '${ACCOUNT}', 'Offer', 'Ana ' || (rowid * 7919 % 10007), last_message_at, rowid % 7 > 0, ''
        FROM thread;
    INSERT INTO message_location (message_id, location_id)
      SELECT id, iif(rowid % 4, 'inbox', 'archive') FROM message WHERE rowid % 4 < 2; -- the others lie nowhere
  `)
  return db
}

test('after each kind of change a list has as many conversations as if all were counted anew', () => {
  const db = longMailbox(11_000)
  const mailbox = new MailboxRepo(db)
  const triage = new TriageRepo(db)
  const mirror = new MailMirror(db)
  const receiveIn = (folderId: string | undefined, threadId: string) => {
    const people = { from: { name: 'Ana', address: 'ana@kestrel.example' }, replyTo: [], to: [], cc: [] }
    const mail = { id: `new ${threadId}`, threadId, accountId: ACCOUNT, folderId, subject: 'Offer', receivedAt: '3' }
    mirror.upsertMessages([{ ...mail, ...people, isRead: false, isFromMe: true, hasAttachments: false }])
  }
  /** To a thread whose one mail lies in the Inbox, or to one whose mail lies nowhere. */
  const changes: Readonly<Record<string, (inInbox: string, nowhere: string) => unknown>> = {
    hidden: (threadId) => triage.hide(threadId, '3'),
    'marked unread': (threadId) => triage.markUnread(threadId, '3'),
    'read elsewhere': (threadId) => mailbox.setMessageRead(`m${threadId}`, false),
    judged: (threadId) => triage.classify({ threadId, ...JUDGEMENT }),
    filed: (_, threadId) => mailbox.replaceMessageLocations(`m${threadId}`, ACCOUNT, ['receipts']),
    'taken out': (threadId) => mailbox.replaceMessageLocations(`m${threadId}`, ACCOUNT, []),
    deleted: (threadId) => mirror.markDeleted([`m${threadId}`]),
    // No trigger watches for deleted threads. The count learns of it only through the message rows
    // that go with the thread.
    gone: (threadId) => db.prepare('DELETE FROM thread WHERE id = ?').run(threadId),
    answered: (_, threadId) => receiveIn('inbox', threadId),
    // The new id starts with "new" and so sorts before those with "t": the change falls into the
    // first range.
    begun: (threadId) => receiveIn(undefined, `new ${threadId}`),
  }
  const queries: readonly MailboxQuery[] = [
    { locationId: 'inbox' },
    { locationId: 'receipts' },
    { locationId: '@archive' },
    { read: 'unread' },
    { tracked: 'tracked' },
    { search: 'offer' },
  ]
  const noticed = new Set<string>()
  let number = 10_001 // of a thread in the Inbox, and the next one lies nowhere
  for (const query of queries) {
    let before = mailbox.count(ACCOUNT, query)
    for (const [name, change] of Object.entries(changes)) {
      change(`t${number}`, `t${number + 1}`)
      // Steps of four keep the remainder, so the next thread lies in the Inbox again and its
      // neighbour nowhere. Sixty changes end at 10237, and no thread is used twice.
      number += 4
      const total = mailbox.count(ACCOUNT, query)
      // A new repository has no earlier count to build on, so it goes through everything.
      expect(total, `${JSON.stringify(query)}, ${name}`).toBe(new MailboxRepo(db).count(ACCOUNT, query))
      if (total !== before) noticed.add(name)
      before = total
    }
  }
  // Many changes leave a given list's total alone, such as filing under receipts for the Inbox.
  // Each must have moved some total, or the comparison above would prove nothing about it.
  expect([...noticed].sort()).toEqual(Object.keys(changes).sort())
  db.close()
})

test('others have their turn while a long list is counted or sorted, and may change it', () => {
  const db = longMailbox(31_000)
  const mailbox = new MailboxRepo(db)
  const counting = mailbox.counting(ACCOUNT, { locationId: 'inbox' })
  expect(counting.next().done).toBe(false)
  // The first thread lies in the range just counted, which has to be counted again; the other, row
  // 30997, lies in the last one, still to come.
  new MailMirror(db).markDeleted(['mt10001', 'mt40997'])
  // A finished generator gives its value once and then undefined, so the first step that is done
  // holds the total.
  const total = [...Array(20)].map(() => counting.next()).find(({ done }) => done)?.value
  expect(total).toBe(7750 - 2)

  const browsing = mailbox.browsing(ACCOUNT, { sort: 'sender_desc', offset: 3, limit: 4 })
  expect(browsing.next().done).toBe(false)
  // Counting another list on the same repository must not disturb the sort that is halfway.
  mailbox.count(ACCOUNT, { search: 'unheard-of' })
  const rows = [...Array(20)].map(() => browsing.next()).find(({ done }) => done)?.value
  // The expected order comes straight from the messages, which works because each thread has just
  // one.
  const sorted = (order: string) =>
    db.prepare(`SELECT thread_id FROM message WHERE deleted_at IS NULL ORDER BY ${order}, thread_id LIMIT 4 OFFSET ?`)
  const bySender = sorted('lower(from_name) DESC, received_at DESC').pluck()
  expect(rows?.map(({ threadId }) => threadId)).toEqual(bySender.all(3))
  const farDown = mailbox.browse(ACCOUNT, { sort: 'sender_desc', offset: 20_000, limit: 4 })
  expect(farDown.map(({ threadId }) => threadId)).toEqual(bySender.all(20_000))
  // Of 31000 conversations two are deleted, so these four are among the last eight.
  const lastRows = mailbox.browse(ACCOUNT, { offset: 30_990, limit: 4 })
  expect(lastRows.map(({ threadId }) => threadId)).toEqual(sorted('received_at DESC').pluck().all(30_990))
  db.close()
})

test('a list is counted however much others change in each of their turns', () => {
  const db = longMailbox(11_000)
  const counting = new MailboxRepo(db).counting(ACCOUNT, { read: 'unread' })
  // One thread in each of the three ranges, so every turn makes all of them uncounted again. The
  // trigger fires even if the value stays the same.
  const mark = db.prepare(`UPDATE thread SET marked_unread_at = ? WHERE id IN ('t10007', 't15999', 't20999')`)
  const steps = [...Array(50)].map((_, turn) => {
    mark.run(turn % 2 ? 'now' : null)
    return counting.next()
  })
  // After as many steps as there are ranges, counting no longer yields. With three ranges that is
  // from the third step on, and then nothing can change in between.
  expect(steps.some(({ done }) => done)).toBe(true)
  db.close()
})

/*
 * Checks the log of changes asked of the provider, against a real store and a clock that stands
 * still. Operations are begun, moved through their statuses and read back, to see what an update
 * keeps, what it clears and which operations are found again after a break. The last test covers
 * the other half of the log, the times at which whole lists were read.
 */
import { emptyMailbox } from '@tolvane/testkit/mail/received-mail.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Db } from '../../db/store.ts'
import type { ProviderConversationSnapshot } from '../../mail-source.ts'
import { MailboxLog, type OperationStatus } from './mailbox-log.ts'

const ACCOUNT = 'account-1'
const STATUSES: OperationStatus[] = [
  'applying',
  'reconciling',
  'succeeded',
  'partial',
  'failed',
  'uncertain',
  'undoing',
  'undone',
]

let db: Db
let log: MailboxLog

beforeEach(() => {
  // With the clock fixed, timestamps can be compared exactly, and it moves only when a test
  // advances it.
  vi.useFakeTimers({ now: new Date('2026-03-02T08:00:00Z') })
  db = emptyMailbox()
  log = new MailboxLog(db)
})

afterEach(() => {
  vi.useRealTimers()
})

/**
 * Only remoteThreadId differs between snapshots, which shows which of them ended up in which
 * column.
 */
const snapshot = (remoteThreadId: string): ProviderConversationSnapshot => ({
  threadId: 't',
  remoteThreadId,
  accountId: ACCOUNT,
  localMarkedUnread: false,
  messages: [],
})

const begin = () =>
  log.beginOperation({
    accountId: ACCOUNT,
    kind: 'set-read',
    target: { kind: 'set-read', read: true },
    before: snapshot('before'),
  })

test('a change keeps what an undo needs, and the error of its last step only', () => {
  const id = begin()
  const begun = log.operation(id)
  expect(begun).toEqual({
    id,
    groupId: null,
    accountId: ACCOUNT,
    kind: 'set-read',
    status: 'applying',
    target: { kind: 'set-read', read: true },
    before: snapshot('before'),
    after: null,
    inverse: null,
    error: null,
    actionId: null,
    createdAt: '2026-03-02T08:00:00.000Z',
    updatedAt: '2026-03-02T08:00:00.000Z',
  })

  vi.advanceTimersByTime(1000)
  log.updateOperation(id, 'partial', { after: snapshot('after'), inverse: snapshot('before'), error: 'One is gone.' })
  // An update without details keeps after and inverse by coalesce, but sets the error to null.
  log.updateOperation(id, 'undone')
  expect(log.operation(id)).toEqual({
    ...begun,
    status: 'undone',
    after: snapshot('after'),
    inverse: snapshot('before'),
    updatedAt: '2026-03-02T08:00:01.000Z',
  })
  // The table's own CHECK refuses an unknown status, and the failed statement leaves the row as it
  // was.
  expect(() => log.updateOperation(id, 'finished' as OperationStatus)).toThrow('CHECK')
  expect(log.operation(id)?.status).toBe('undone')
})

test('what was cut off is found again, the oldest first, also when its row is damaged', () => {
  // All are created at the same instant, so only the rowid puts them in order. The indexes below
  // follow the order of STATUSES.
  const ids = STATUSES.map((status) => {
    const id = begin()
    log.updateOperation(id, status)
    return id
  })
  // JSON that breaks off is read back as null, and the operation must still be listed.
  db.prepare(`UPDATE mail_operation SET before_json = '{"threadId":' WHERE id = ?`).run(ids[0])
  expect(log.unsettledOperations().map(({ id, status, before }) => [id, status, before === null])).toEqual([
    [ids[0], 'applying', true],
    [ids[1], 'reconciling', false],
    [ids[5], 'uncertain', false],
    [ids[6], 'undoing', false],
  ])
  expect(log.operation('unheard-of')).toBeNull()
})

test('of each list it is known when it was here as a whole', () => {
  const list = (search: string) => ({ locationId: '@all', search })
  log.saveWholeList(ACCOUNT, list('offer'), new Date('2026-03-02T08:00:00Z'))
  // The same list again updates its one row. The time is the one passed in, not that of the clock,
  // which still says eight.
  log.saveWholeList(ACCOUNT, list('offer'), new Date('2026-03-02T09:00:00Z'))
  expect(log.wholeListReadAt(ACCOUNT, list('offer'))).toBe('2026-03-02T09:00:00.000Z')
  // The search is part of the digest, so a blank one is a list of its own.
  expect(log.wholeListReadAt(ACCOUNT, list(''))).toBeNull()
})

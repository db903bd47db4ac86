/*
 * Gives a test a fake provider account, a prepared store that already knows the account and its
 * folders, and the mail of both sides in one common shape. The branch for the provider supplies
 * the fake and the rule for what counts as kept; the rest is shared. A test can change the fake,
 * sync through launch, and then compare allMail or keptMail with mirroredMail. The lists are
 * sorted by id, and the locations in them by name, so that equal states compare as equal.
 */
import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import type { MailProvider, MailSource } from '@tolvane/core/mail-source.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { connectedSource as connectedGmailSource } from '@tolvane/testkit/gmail/connected-source.ts'
import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import { preparedStore } from '@tolvane/testkit/prepared-store.ts'
import { MailboxOperationCoordinator } from '../mailbox-operation-coordinator.ts'
import { SyncService } from '../sync-service.ts'

/** How a message stands, at the provider or in the mirror. */
interface MessageState {
  readonly id: string
  /** The provider's id of it. */
  readonly conversation: string
  readonly isRead: boolean
  /**
   * Exactly one folder id for Graph; for Gmail the label ids without UNREAD, which may be none.
   */
  readonly locations: readonly string[]
}

/** A provider's fake, and a mirror that knows its folders but has no mail yet. For one test. */
export async function connectedMailbox(provider: MailProvider) {
  const { service, mailbox, source, clock, allMail, isKept } = provider === 'google' ? await gmail() : await graph()
  const db = preparedStore()
  const { id: accountId } = new AccountRepo(db).connect({ email: mailbox.address, provider })
  // This launch shares only the store and the source with those that a test makes later, so the
  // folders reach them through the store.
  await launch({ db, source }).sync.discoverFolders(accountId)
  return {
    service,
    mailbox,
    source,
    clock,
    db,
    accountId,
    allMail: () => allMail().sort(byId),
    /** Without what was thrown away. */
    keptMail: () => allMail().filter(isKept).sort(byId),
    mirroredMail: () => mirroredMail(db, accountId).sort(byId),
  }
}

export type ConnectedMailbox = Awaited<ReturnType<typeof connectedMailbox>>

/** The application's mailbox side in one process. Another one on the same store is a restart. */
export function launch({
  db,
  source,
  clock,
}: {
  readonly db: Db
  readonly source: MailSource
  readonly clock?: Clock
}) {
  // Sync and coordinator get the same journal object; a second launch makes its own on the same
  // store.
  const journal = new Journal(db)
  return {
    sync: new SyncService({ db, source, journal, clock }),
    coordinator: new MailboxOperationCoordinator({ db, journal, source: () => source, isOnline: () => true }),
  }
}

/** The same store for a process that ends after so many uses of it. */
export function crashingAfter(uses: number, db: Db): Db {
  // Counts property reads, not calls. With 2 uses, two reads pass and the third throws, as does
  // each one after it. The store behind the proxy stays usable.
  let left = uses
  return new Proxy(db, {
    get(target, name) {
      // Asking this costs no use. It turns false once the last use is spent, before any read has
      // thrown.
      if (name === 'open') return left > 0
      if (left-- <= 0) throw new Error('The process has ended.')
      const value = Reflect.get(target, name, target)
      // Bound to the real store: with the proxy as `this`, the reads inside a method would count
      // as uses too.
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
}

async function graph() {
  const { graph: service, mailbox, source, clock } = await connectedSource({ attachmentContext })
  const allMail = () =>
    [...mailbox.messages.values()].map(
      ({ id, conversationId, isRead, parentFolderId }): MessageState => ({
        id,
        conversation: conversationId,
        isRead,
        locations: [parentFolderId],
      }),
    )
  const discarding = ['deleteditems', 'junkemail'].map((name) => mailbox.folder(name)?.id ?? '')
  /** A folder that was thrown away lies in one of these. */
  const isDiscarded = (id = ''): boolean =>
    discarding.includes(id) || (mailbox.folder(id) !== undefined && isDiscarded(mailbox.folder(id)?.parentFolderId))
  // The check climbs from the folder through its parents, so mail in a folder that was moved into
  // deleteditems is not kept either.
  const isKept = ({ locations }: MessageState) => !isDiscarded(locations[0])
  return { service, mailbox, source, clock, allMail, isKept }
}

async function gmail() {
  const { gmail: service, mailbox, source, clock } = await connectedGmailSource()
  // UNREAD turns into isRead and is no location: INBOX with UNREAD gives isRead false and only
  // INBOX.
  const allMail = () =>
    [...mailbox.messages.values()].map(
      ({ id, threadId, labelIds }): MessageState => ({
        id,
        conversation: threadId,
        isRead: !labelIds.has('UNREAD'),
        locations: [...labelIds].filter((id) => id !== 'UNREAD').sort(),
      }),
    )
  const isKept = ({ locations }: MessageState) => !locations.includes('TRASH') && !locations.includes('SPAM')
  return { service, mailbox, source, clock, allMail, isKept }
}

function mirroredMail(db: Db, accountId: string): MessageState[] {
  const mailbox = new MailboxRepo(db)
  return mailbox.threadIds(accountId).flatMap((threadId) => {
    // A thread that gives no conversation adds no messages instead of failing.
    const { remoteThreadId = '', messages = [] } = mailbox.conversation(threadId) ?? {}
    return messages.map(({ remoteId, isRead, locations }) => ({
      id: remoteId,
      conversation: remoteThreadId,
      isRead,
      locations: locations.toSorted(),
    }))
  })
}

const byId = (a: MessageState, b: MessageState) => a.id.localeCompare(b.id)

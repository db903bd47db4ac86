import { attachmentContext } from '@tolvane/attachments/attachment-context.ts'
import { type Db, openStore } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import type { MailProvider, MailSource } from '@tolvane/core/mail-source.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import { connectedSource as connectedGmailSource } from '@tolvane/testkit/gmail/connected-source.ts'
import { connectedSource } from '@tolvane/testkit/graph/connected-source.ts'
import { MailboxOperationCoordinator } from '../mailbox-operation-coordinator.ts'
import { SyncService } from '../sync-service.ts'

/** How a message stands, at the provider or in the mirror. */
interface MessageState {
  readonly id: string
  readonly isRead: boolean
  readonly locations: readonly string[]
}

/** A provider's fake, and a mirror that knows its folders but has no mail yet. For one test. */
export async function connectedMailbox(provider: MailProvider) {
  const { service, mailbox, source, allMail, isSynced } = provider === 'google' ? await gmail() : await graph()
  const db = openStore({ file: ':memory:' })
  const { id: accountId } = new AccountRepo(db).connect({ email: mailbox.address, provider })
  await launch({ db, source }).sync.discoverFolders(accountId)
  return {
    service,
    mailbox,
    source,
    db,
    accountId,
    allMail: () => allMail().sort(byId),
    /** Without what lies in folders that are not watched. */
    syncedMail: () => allMail().filter(isSynced).sort(byId),
    mirroredMail: () => mirroredMail(db, accountId).sort(byId),
  }
}

export type ConnectedMailbox = Awaited<ReturnType<typeof connectedMailbox>>

/** The application's mailbox side in one process. Another one on the same store is a restart. */
export function launch({ db, source }: { readonly db: Db; readonly source: MailSource }) {
  const journal = new Journal(db)
  return {
    sync: new SyncService({ db, source, journal }),
    coordinator: new MailboxOperationCoordinator({ db, journal, source: () => source, isOnline: () => true }),
  }
}

/** The same store for a process that ends after so many uses of it. */
export function crashingAfter(uses: number, db: Db): Db {
  let left = uses
  return new Proxy(db, {
    get(target, name) {
      if (name === 'open') return left > 0
      if (left-- <= 0) throw new Error('The process has ended.')
      const value = Reflect.get(target, name, target)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
}

async function graph() {
  const { graph: service, mailbox, source } = await connectedSource({ attachmentContext })
  const allMail = () =>
    [...mailbox.messages.values()].map(
      ({ id, isRead, parentFolderId }): MessageState => ({ id, isRead, locations: [parentFolderId] }),
    )
  const watched = ['inbox', 'sentitems', 'archive'].map((name) => mailbox.folder(name)?.id ?? '')
  const isSynced = ({ locations }: MessageState) => watched.includes(locations[0] ?? '')
  return { service, mailbox, source, allMail, isSynced }
}

async function gmail() {
  const { gmail: service, mailbox, source } = await connectedGmailSource()
  const allMail = () =>
    [...mailbox.messages.values()].map(
      ({ id, labelIds }): MessageState => ({ id, isRead: !labelIds.has('UNREAD'), locations: [...labelIds].sort() }),
    )
  const isSynced = ({ locations }: MessageState) => locations.includes('INBOX') || locations.includes('SENT')
  return { service, mailbox, source, allMail, isSynced }
}

function mirroredMail(db: Db, accountId: string): MessageState[] {
  const mailbox = new MailboxRepo(db)
  return mailbox
    .browse(accountId)
    .flatMap(({ threadId }) => mailbox.conversation(threadId)?.messages ?? [])
    .map(({ remoteId, isRead, locations }) => ({ id: remoteId, isRead, locations: locations.toSorted() }))
}

const byId = (a: MessageState, b: MessageState) => a.id.localeCompare(b.id)

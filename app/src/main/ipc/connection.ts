/*
 * Answers the window's calls about the mailbox connection: saving the keys, connecting, syncing
 * and choosing the watched folders. Both calls that save keys end by building the whole status
 * anew, so the window gets the changed state without asking again. That status joins the live
 * session with what the account repo has stored; provider, account and folders come from the
 * stored part, so they can be there while the session has no source.
 */
import type { AccountRepo, FolderRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import type { ConnectionCalls } from '#shared/bridge.ts'
import type { ConnectedFolder, ConnectionStatus } from '#shared/views/connection.ts'
import type { MailboxCapabilitiesView } from '#shared/views/mailbox.ts'
import type { Services } from '../boot.ts'
import { missingGoogleKeys, missingGraphKeys } from '../configuration/config.ts'
import { envPath } from '../configuration/env-file.ts'
import { withReason } from '../mailbox/provider-failures.ts'
import { asChoice, asId, asText, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

/** What can be done without a mailbox. */
export const NO_CAPABILITIES: MailboxCapabilitiesView = {
  send: 'unsupported',
  setRead: 'unsupported',
  archive: 'unsupported',
  move: 'unsupported',
  labels: 'unsupported',
  createLocation: 'unsupported',
  attachments: 'unsupported',
  remoteSearch: 'unsupported',
  locationModel: 'folders',
}

export function connectionHandlers(services: Services): Handlers<ConnectionCalls> {
  const { session, accounts } = services
  return {
    connectionStatus: () => connectionStatus(services),
    saveGraphConfig: (clientId, tenantId) => {
      session.saveGraphConfig(asText(clientId) ?? '', asText(tenantId) ?? '')
      return connectionStatus(services)
    },
    saveGoogleConfig: (clientId, clientSecret) => {
      session.saveGoogleConfig(asText(clientId) ?? '', asText(clientSecret) ?? '')
      return connectionStatus(services)
    },
    connectMailbox: async (given) => {
      // Whatever asChoice does not recognise connects Microsoft, so a call without an argument
      // does too.
      const provider = asChoice(given, ['google']) ?? 'microsoft'
      // The provider is named by hand because the session may have no source yet to take it from.
      return withReason({ provider }, session.connect(provider))
    },
    disconnectOutlook: () => session.disconnect(),
    syncNow: () => session.syncNow(),
    setFolderWatched: async (folderId, watched) => {
      // Checked by type, not by truth: 1 or 'false' is refused instead of being taken for a yes.
      if (typeof watched !== 'boolean') refuse('A folder is either watched or not.')
      accounts.setWatched(asId(folderId), watched)
    },
  }
}

async function connectionStatus({ session, accounts, secrets, desktop }: Services): Promise<ConnectionStatus> {
  // Without a source the chain ends in undefined and NO_CAPABILITIES steps in, which makes canSend
  // false below.
  const capabilities = (await session.source?.capabilities()) ?? NO_CAPABILITIES
  return {
    canSignIn: secrets.canSignIn(),
    canSend: capabilities.send === 'available',
    capabilities,
    missingConfig: missingGraphKeys(),
    missingGoogleConfig: missingGoogleKeys(),
    envPath: envPath(desktop),
    sync: session.syncState,
    ...connectedMailbox(accounts, session),
  }
}

function connectedMailbox(
  accounts: AccountRepo,
  { source, syncState }: Services['session'],
): Pick<ConnectionStatus, 'provider' | 'account' | 'folders'> {
  const account = accounts.primary()
  if (!account) return { folders: [] }
  const { id, email, display_name, provider, sync_cursor } = account
  const folders = accounts.folders(id).map(toConnectedFolder)
  const areReadTogether = source?.cursorScope === 'account' // then none has a time or a cursor of its own
  // Spread last over each folder, so it wins over the folder's own values: one with no sync time
  // and no delta link still shows the account's time, and a token if the account has a cursor.
  // Only whether a cursor exists goes to the window, not the cursor.
  const together = { syncedAt: syncState.lastSyncAt, hasDeltaToken: Boolean(sync_cursor) }
  return {
    provider,
    account: { email, name: display_name ?? undefined },
    folders: areReadTogether ? folders.map((folder) => ({ ...folder, ...together })) : folders,
  }
}

/**
 * Turns nulls of the row into undefined and the stored 1 into true.
 */
function toConnectedFolder(folder: FolderRow): ConnectedFolder {
  return {
    id: folder.id,
    displayName: folder.display_name,
    wellKnown: folder.well_known ?? undefined,
    watched: folder.watched === 1,
    syncedAt: folder.synced_at ?? undefined,
    hasDeltaToken: Boolean(folder.delta_link),
  }
}

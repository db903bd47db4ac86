import type { ConnectionCalls } from '#shared/bridge.ts'
import type { MailboxCapabilitiesView } from '#shared/views/mailbox.ts'
import type { Services } from '../boot.ts'
import { missingGoogleKeys, missingGraphKeys } from '../config.ts'
import { envPath } from '../env-file.ts'
import type { Handlers } from './handlers.ts'

const NO_MAILBOX: MailboxCapabilitiesView = {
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

export function connectionHandlers({
  desktop,
  secrets,
}: Services): Handlers<Pick<ConnectionCalls, 'connectionStatus'>> {
  return {
    // No mailbox can be connected yet.
    connectionStatus: () => ({
      canSignIn: secrets.canSignIn(),
      canSend: false,
      capabilities: NO_MAILBOX,
      missingConfig: missingGraphKeys(),
      missingGoogleConfig: missingGoogleKeys(),
      envPath: envPath(desktop),
      folders: [],
      sync: { running: false, requiresReconnect: false, intervalMs: 0 },
    }),
  }
}

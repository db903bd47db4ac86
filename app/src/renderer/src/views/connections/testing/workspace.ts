import type { Answers } from '@tolvane/testkit/page/fake-bridge.ts'
import type { JevStatus } from '#shared/jev.ts'
import type { ConnectedFolder, ConnectionStatus } from '#shared/views/connection.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import type {
  NotificationRuleItem,
  NotificationSettings,
  RemoteNotificationStatus,
} from '#shared/views/notifications.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { PERSONAL } from '../../../testing/personal-profile.ts'
import { CONNECTED } from '../../../testing/quiet-system.ts'

/** What the screen manages. */
export interface Workspace {
  connection: ConnectionStatus
  profile: Profile
  settings: NotificationSettings
  signature: string
  routes: readonly ProviderRoute[]
  jev: JevStatus
  channel: RemoteNotificationStatus
  rules: readonly NotificationRuleItem[]
}

/** A mailbox and Codex are connected, and everything else is as it came. */
export function newWorkspace(): Workspace {
  return {
    connection: { ...CONNECTED, folders: [folder('Archive', false), folder('Inbox', true)] },
    profile: PERSONAL,
    settings: {
      toastUrgent: true,
      urgentScore: 90,
      eveningDigest: true,
      trayBadge: true,
      quietHours: false,
      quietFrom: 20,
      quietTo: 6,
      safetyOverridesQuiet: true,
      remoteAlerts: false,
      remoteDigest: false,
      remotePrivacy: 'sender_subject',
    },
    signature: '',
    routes: codexRoutes(true),
    jev: {
      hasAddress: true,
      configured: false,
      verified: false,
      suspended: false,
      retryAt: null,
      problem: null,
      storageError: false,
      review: false,
      sort: false,
      model: 'jev',
      counters: { requests: 0, failures: 0, inputTokens: 0, outputTokens: 0, durationMs: 0 },
      reviewer: NO_CALLS,
      sorter: NO_CALLS,
    },
    channel: { state: 'disconnected', queuedCount: 0, requiresAction: false },
    rules: [],
  }
}

const NO_CALLS = { cliCalls: 0, enrichment: 0, fallback: 0, fast: 0 }

function folder(displayName: string, watched: boolean): ConnectedFolder {
  return { id: displayName, displayName, watched, hasDeltaToken: false }
}

export function codexRoutes(available: boolean): readonly ProviderRoute[] {
  const reason = 'Codex is installed but not signed in.'
  const shared = {
    why: '',
    target: 'codex-cli',
    kind: 'cli',
    model: 'gpt',
    available,
    reason,
    detail: 'ready',
  } as const
  return [
    { stage: 'review', stageName: 'Reviewer · scoring', ...shared },
    { stage: 'draft', stageName: 'Draft writing', ...shared },
  ]
}

/** A background process that remembers what it is told. */
export function answersOf(workspace: Workspace): Answers {
  const rule = (text: string): NotificationRuleItem => ({ id: text, text, createdAt: '2026-03-02T12:00:00.000Z' })
  return {
    connectMailbox() {
      const { connection } = workspace
      workspace.connection = { ...connection, sync: { ...connection.sync, requiresReconnect: false } }
      return { email: 'ana@example.com', folders: 2 }
    },
    setFolderWatched(id, watched) {
      const folders = workspace.connection.folders.map((each) => (each.id === id ? { ...each, watched } : each))
      workspace.connection = { ...workspace.connection, folders }
    },
    profile: () => workspace.profile,
    setProfile(patch) {
      workspace.profile = { ...workspace.profile, ...patch }
      return workspace.profile
    },
    notifications: () => workspace.settings,
    setNotifications(patch) {
      workspace.settings = { ...workspace.settings, ...patch }
      return workspace.settings
    },
    signature: () => workspace.signature,
    setSignature(text) {
      workspace.signature = text.trim()
      return workspace.signature
    },
    importGmailSignature: () => ({ text: 'Ana, as Gmail knows her' }),
    providerRoutes: () => workspace.routes,
    jevStatus: () => workspace.jev,
    remoteNotificationStatus: () => workspace.channel,
    notificationRules: () => workspace.rules,
    addNotificationRule(text) {
      workspace.rules = [...workspace.rules, rule(text)]
      return workspace.rules
    },
    removeNotificationRule(id) {
      workspace.rules = workspace.rules.filter((each) => each.id !== id)
      return workspace.rules
    },
  }
}

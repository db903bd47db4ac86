/*
 * Answers the bridge calls of the main window for a mailbox that is connected but empty.
 * `quietSystem` builds a new object on each call, so one caller can replace an answer without
 * changing it for another. `STATUS` and `CONNECTED` are single objects that the answers hand out
 * as they are, so changing one in place would carry over to whoever reads it next.
 */
import type { Answers } from '@tolvane/testkit/page/fake-bridge.ts'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { StoreStatus } from '#shared/views/status.ts'

const STATUS: StoreStatus = {
  schemaVersion: 24,
  dbPath: '/data/tolvanemail.db',
  keyCustody: 'keychain',
  actionsToday: { total: 0, reversed: 0 },
  sideEffectCount: 0,
  accountCount: 1,
  messageCount: 0,
  threadCounts: { tracked: 0, untracked: 0 },
  mailCounts: { all: 0, tracked: 0, untracked: 0 },
  unreviewed: 0,
}

/**
 * Exported because some tests need only a part of it: those of the thread dock answer
 * `mailboxCapabilities` with its `capabilities`.
 */
export const CONNECTED: ConnectionStatus = {
  canSignIn: true,
  canSend: true,
  capabilities: {
    send: 'available',
    setRead: 'available',
    archive: 'available',
    move: 'available',
    labels: 'unsupported',
    createLocation: 'available',
    attachments: 'available',
    remoteSearch: 'available',
    locationModel: 'folders',
  },
  missingConfig: [],
  missingGoogleConfig: [],
  provider: 'microsoft',
  envPath: '/data/.env',
  account: { email: 'ana@example.com' },
  folders: [],
  sync: { running: false, requiresReconnect: false, intervalMs: 120_000 },
}

/** All that the main window asks by itself, answered for a connected mailbox in which nothing happens. */
export function quietSystem(): Answers {
  // The answers are functions, so the lists and counts written out here are made anew whenever
  // they are asked for.
  return {
    storeStatus: () => STATUS,
    connectionStatus: () => CONNECTED,
    triageCounts: () => ({ all: 0, needs_decision: 0, needs_reply: 0, waiting: 0, fyi: 0, untracked: 0, held: 0 }),
    brief: () => null,
    taskCounts: () => ({ mine: 0, delegated: 0, overdue: 0, done: 0, open: 0 }),
    draftCounts: () => ({ pending: 0, editing: 0, approved: 0, discarded: 0, live: 0, replies: 0, nudges: 0 }),
    composeDrafts: () => [],
    triageQueue: () => [],
    drafts: () => [],
    routeCounts: () => ({ branches: [], vendors: [] }),
    updateStatus: () => ({ phase: 'idle' }),
    agents: () => ({ agents: [], availability: { unavailable: {} } }),
    agentFailureHistory: () => [],
    agentActivity: () => [],
    appInfo: () => ({
      version: '0.2.9',
      platform: 'linux',
      runtimeVersion: '24.24.0',
      revision: null,
      channel: 'development',
      builtAt: null,
    }),
    viewPrefs: () => DEFAULT_VIEW_PREFS,
    sidebarLayout: () => [],
  }
}

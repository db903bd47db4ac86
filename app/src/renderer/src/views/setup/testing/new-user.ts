import type { Answers } from '@tolvane/testkit/page/fake-bridge.ts'
import { DEFAULT_PROFILE } from '#shared/default-profile.ts'
import type { AgentConfig, AutonomyAvailability } from '#shared/views/agents.ts'
import type { ConnectionStatus } from '#shared/views/connection.ts'
import type { BackfillState } from '#shared/views/memory.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { CONNECTED } from '../../../testing/quiet-system.ts'

export const AVAILABILITY: AutonomyAvailability = {
  unavailable: {
    auto_low_risk:
      'Automatic sending is unavailable. AI suggestions open in the shared Composer, and only your explicit Send action can start the five-second countdown.',
  },
}

/** What a system holds of its user. The first of each is that of somebody who has just installed it. */
export interface Installation {
  profile: Profile
  connection: ConnectionStatus
  routes: readonly ProviderRoute[]
  agents: readonly AgentConfig[]
  history: BackfillState
}

export const NOT_CONNECTED: ConnectionStatus = {
  ...CONNECTED,
  canSend: false,
  missingConfig: ['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID'],
  missingGoogleConfig: ['TOLVANE_GOOGLE_CLIENT_ID', 'TOLVANE_GOOGLE_CLIENT_SECRET'],
  provider: undefined,
  account: undefined,
}

export function newInstallation(): Installation {
  return {
    profile: DEFAULT_PROFILE,
    connection: NOT_CONNECTED,
    routes: codexRoutes(false),
    agents: AGENTS,
    history: { phase: 'idle', availableMessages: 0, canBatch: false },
  }
}

export function codexRoutes(available: boolean): readonly ProviderRoute[] {
  const reason = available ? undefined : 'Codex is installed but not signed in.'
  return ['review', 'sort', 'draft'].map((stage) => ({
    stage,
    stageName: stage,
    why: '',
    target: 'codex-cli',
    kind: 'cli',
    model: 'codex',
    available,
    reason,
  }))
}

const AGENTS: readonly AgentConfig[] = [
  ['reviewer', 'Reviewer', 'Reads every message, scores urgency, decides what needs you'],
  ['sorter', 'Sorter', 'Files each thread by location and organisation — never moves mail'],
  ['tasker', 'Tasker', 'Turns commitments into tasks with owners and due dates'],
  ['drafter', 'Drafter', 'Writes the reply, for you to approve'],
  ['chaser', 'Chaser', 'Follows up on anything parked on someone else'],
  ['vesk', 'Vesk', 'Works the thread or task in view and stages the next actions'],
].map(([id = '', name = '', tagline]) => ({
  id,
  name,
  tagline,
  enabled: true,
  runsAutomatically: id !== 'vesk',
  autonomy: 'draft',
  confidenceFloor: 0.7,
  reviewHorizonDays: 30,
}))

/** A background process that remembers what it is told. */
export function answersOf(system: Installation): Answers {
  return {
    profile: () => system.profile,
    setProfile(patch) {
      system.profile = { ...system.profile, ...patch }
      return system.profile
    },
    connectionStatus: () => system.connection,
    saveGraphConfig() {
      system.connection = { ...system.connection, missingConfig: [] }
      return system.connection
    },
    saveGoogleConfig() {
      system.connection = { ...system.connection, missingGoogleConfig: [] }
      return system.connection
    },
    connectMailbox(provider) {
      const email = 'ana@example.com'
      const folders = ['Inbox', 'Sent Items'].map((displayName) => ({
        id: displayName,
        displayName,
        watched: true,
        hasDeltaToken: false,
      }))
      system.connection = { ...system.connection, provider, account: { email }, folders, canSend: true }
      return { email, folders: folders.length }
    },
    providerRoutes: () => system.routes,
    connectAiProvider() {
      system.routes = codexRoutes(true)
      return system.routes
    },
    agents: () => ({ agents: system.agents, availability: AVAILABILITY }),
    setAgentAutonomy(id, autonomy) {
      system.agents = system.agents.map((agent) => (agent.id === id ? { ...agent, autonomy } : agent))
      return system.agents
    },
    backfillState: () => system.history,
  }
}

import type { AgentSettings } from '@tolvane/core/repos/agents.ts'
import { REVIEW_HORIZON_DAYS } from '@tolvane/core/repos/mail.ts'
import type { AgentCalls } from '#shared/bridge.ts'
import type { AgentConfig, AutonomyAvailability } from '#shared/views/agents.ts'
import type { Services } from '../boot.ts'
import type { Handlers } from './handlers.ts'

/** The store refuses the level too. */
const AVAILABILITY: AutonomyAvailability = {
  unavailable: {
    auto_low_risk:
      'Automatic sending is unavailable. AI suggestions open in the shared Composer, and only your explicit Send action can start the five-second countdown.',
  },
}

export function agentHandlers({ agents }: Services): Handlers<Pick<AgentCalls, 'agents'>> {
  return {
    agents: () => ({ agents: agents.all().map(toAgentConfig), availability: AVAILABILITY }),
  }
}

function toAgentConfig({ tagline, enabled, runsAutomatically, ...agent }: AgentSettings): AgentConfig {
  return {
    id: agent.id,
    name: agent.name,
    tagline: tagline ?? undefined,
    enabled: enabled === 1,
    runsAutomatically: runsAutomatically === 1,
    autonomy: agent.autonomy,
    confidenceFloor: agent.confidenceFloor,
    reviewHorizonDays: REVIEW_HORIZON_DAYS,
  }
}

import { type AgentSettings, type Autonomy, SEED } from '@tolvane/core/repos/agents/agents.ts'
import { REVIEW_HORIZON_DAYS } from '@tolvane/core/repos/mail/mail.ts'
import type { AgentCalls } from '#shared/bridge.ts'
import type { AgentConfig, AutonomyAvailability } from '#shared/views/agents.ts'
import type { Services } from '../boot.ts'
import { undoUnlessBeingSent } from '../sending/send-claims.ts'
import { asId, asText, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

/** The store refuses the level too. */
const AVAILABILITY: AutonomyAvailability = {
  unavailable: {
    auto_low_risk:
      'Automatic sending is unavailable. AI suggestions open in the shared Composer, and only your explicit Send action can start the five-second countdown.',
  },
}

type Answered = Pick<AgentCalls, 'agents' | 'setAgentAutonomy' | 'setAgentAuto' | 'setAgentConfidence' | 'undoAction'>

export function agentHandlers({ agents, journal }: Services): Handlers<Answered> {
  const configs = () => agents.all().map(toAgentConfig)
  return {
    agents: () => ({ agents: configs(), availability: AVAILABILITY }),
    setAgentAutonomy: (id, autonomy) => {
      agents.setAutonomy(asId(id), asText(autonomy) as Autonomy) // the store refuses any other text, and none
      return configs()
    },
    setAgentAuto: (id, auto) => {
      agents.setRunsAutomatically(asId(id), Boolean(auto))
      return configs()
    },
    setAgentConfidence: (id, floor) => {
      const agent = SEED.find((known) => known.id === id) ?? refuse(`Unknown agent: ${asId(id)}`)
      if (typeof floor !== 'number' || !Number.isFinite(floor)) refuse('Confidence threshold must be a number.')
      agents.setConfidenceFloor(agent.id, floor)
      return configs()
    },
    undoAction: (actionId) => undoUnlessBeingSent(journal, asId(actionId)),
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

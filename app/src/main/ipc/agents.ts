/*
 * Answers the windows' calls about agents: their settings, their figures, the log of actions and
 * the undo. What a window sends is unchecked, so it is narrowed here before a store gets it. The
 * setters answer with the whole list of agents, read again after the write, so the window shows
 * what was kept and not what it sent. The two mappers at the end turn rows into views, with null
 * as undefined and 0 or 1 as a boolean.
 */
import type { ActionRow } from '@tolvane/core/journal.ts'
import type { BuiltAgent } from '@tolvane/core/repos/agents/agent-figures.ts'
import { type AgentSettings, type Autonomy, SEED } from '@tolvane/core/repos/agents/agents.ts'
import type { Verdict } from '@tolvane/core/repos/agents/triage.ts'
import { REVIEW_HORIZON_DAYS } from '@tolvane/core/repos/mail/mail.ts'
import type { AgentCalls } from '#shared/bridge.ts'
import type { ActivityItem } from '#shared/views/activity.ts'
import type { AgentConfig, AutonomyAvailability } from '#shared/views/agents.ts'
import { ruleFromFeedback } from '../actions/feedback.ts'
import { drainWaitingMail } from '../agents/drain-agents.ts'
import type { Services } from '../boot.ts'
import { undoUnlessBeingSent } from '../sending/send-claims.ts'
import { agentStats } from './agent-stats.ts'
import { asId, asText, refuse } from './arguments.ts'
import { clampLimit } from './bounds.ts'
import type { Handlers } from './handlers.ts'
import { parsePayload } from './parse-payload.ts'

/** The store refuses the level too. */
const AVAILABILITY: AutonomyAvailability = {
  unavailable: {
    auto_low_risk:
      'Automatic sending is unavailable. AI suggestions open in the shared Composer, and only your explicit Send action can start the five-second countdown.',
  },
}

export function agentHandlers(services: Services): Handlers<AgentCalls> {
  const { agents, journal, proposals, triage } = services
  // A function, so that each setter reads the agents after its own write.
  const configs = () => agents.all().map(toAgentConfig)
  return {
    agents: () => ({ agents: configs(), availability: AVAILABILITY }),
    setAgentAutonomy: (id, autonomy) => {
      agents.setAutonomy(asId(id), asText(autonomy) as Autonomy) // the store refuses any other text, and none
      return configs()
    },
    setAgentAuto: (id, auto) => {
      agents.setRunsAutomatically(asId(id), Boolean(auto))
      // Not awaited, so the answer doesn't wait for the agents to work through the mail. Switching
      // an agent off starts nothing.
      if (auto) void drainWaitingMail(services, 'sync') // the next mail may be hours away
      return configs()
    },
    setAgentConfidence: (id, floor) => {
      // Comes before the check of the number, so an unknown agent is named even when the floor is
      // wrong too.
      const agent = builtAgent(id)
      // The type check stops text such as '0.8', and isFinite stops NaN and the infinities.
      if (typeof floor !== 'number' || !Number.isFinite(floor)) refuse('Confidence threshold must be a number.')
      agents.setConfidenceFloor(agent, floor)
      return configs()
    },
    agentStats: (agent) => agentStats(services, builtAgent(agent)),
    activity: (limit, agent) => {
      // Without an agent the log holds everyone's actions, "system" included. Asking for "system"
      // by name is refused.
      const actions = journal.recent(clampLimit(limit, 100), agent == null ? undefined : builtAgent(agent))
      // Asked once for all rows. An action without a verdict finds nothing in the map and is
      // answered with undefined.
      const verdicts = triage.verdicts(actions.map(({ id }) => id))
      return actions.map((action) => toActivityItem(action, verdicts.get(action.id)))
    },
    undoAction: (actionId) => {
      const id = asId(actionId)
      // The undo goes along as a function, so takeBack decides when it runs.
      return proposals.takeBack(id, () => undoUnlessBeingSent(journal, id))
    },
  }
}

/** The user's own actions are filed under "system", which is no agent. */
function builtAgent(id: unknown): BuiltAgent {
  // An id that is no text equals no known id, and asId leaves the end of the message blank for it.
  return SEED.find((known) => known.id === id)?.id ?? refuse(`Unknown agent: ${asId(id)}`)
}

/**
 * The note given to ruleFromFeedback is only a probe: what counts is whether a rule would come of
 * it. An action with an inverse stays reversible here after its undo, so undoneAt must be read as
 * well.
 */
function toActivityItem(action: ActionRow, verdict: Verdict | undefined): ActivityItem {
  const { id, agent, type, summary, created_at: createdAt } = action
  return {
    id,
    agent,
    type,
    summary,
    createdAt,
    confidence: action.confidence ?? undefined,
    undoneAt: action.undone_at ?? undefined,
    hasSideEffect: action.has_side_effect === 1,
    verdict,
    reversible: action.inverse_payload !== null,
    noteBecomesRule: ruleFromFeedback(action, 'any note') !== null,
    payload: parsePayload(action.payload),
  }
}

/**
 * The horizon is one constant for all agents, not a setting of the agent it is sent with.
 */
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

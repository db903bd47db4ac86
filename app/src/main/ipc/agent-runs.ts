import type { AgentRunCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import type { Handlers } from './handlers.ts'

type Answered = Pick<AgentRunCalls, 'agentActivity' | 'agentFailureHistory'>

export function agentRunHandlers({ agentFailures }: Services): Handlers<Answered> {
  return {
    agentActivity: () => [], // nothing runs an agent yet
    agentFailureHistory: () => agentFailures.recent(),
  }
}

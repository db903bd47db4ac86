import type { TolvaneCalls } from '#shared/bridge.ts'
import { CHANNEL } from '#shared/channels.ts'

/** Calls that change nothing, and that several parts of a window make by themselves. */
const QUESTIONS = [
  'connectionStatus',
  'mailboxCapabilities',
  'mailLocations',
  'routeCounts',
  'triageCounts',
  'threadMessages',
  'threadDrafts',
  'taskCounts',
  'draftCounts',
  'agentActivity',
  'agentFailureHistory',
  'providerRoutes',
  'agents',
  'brief',
  'profile',
  'notifications',
  'viewPrefs',
  'sidebarLayout',
  'storeStatus',
  'updateStatus',
] as const satisfies (keyof TolvaneCalls)[]

const CHANNELS = new Set<string>(QUESTIONS.map((name) => CHANNEL[name]))

type Ask = (channel: string, args: readonly unknown[]) => Promise<unknown>

/**
 * Equal questions of one moment are asked once. The moment is over with the code that runs now, and with any other call: it
 * may change what the answer would be.
 */
export function joinEqualQuestions(ask: Ask): Ask {
  const asked = new Map<string, Promise<unknown>>()
  return (channel, args) => {
    if (!CHANNELS.has(channel)) {
      asked.clear()
      return ask(channel, args)
    }
    const question = JSON.stringify([channel, args])
    const answer = asked.get(question) ?? ask(channel, args)
    asked.set(question, answer)
    queueMicrotask(() => asked.clear())
    return answer
  }
}

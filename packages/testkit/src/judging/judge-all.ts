import { mapBounded } from '@tolvane/core/bounded.ts'
import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import { JUDGED_AGENTS, type JudgedAgent } from './judged-agents.ts'
import { JudgedMailbox, judgedMail } from './judged-mailbox.ts'
import type { Mark } from './marks.ts'
import { PROFILE, TODAY } from './office.ts'

type AgentName = keyof typeof JUDGED_AGENTS

/** Who answers an agent's request with that number, from 1. */
export type RouteOf = (agent: AgentName, request: number) => ProviderAdapter

/** A subscription takes no more at a time. */
const REQUESTS_AT_ONCE = 3

/**
 * Lets every agent do all of its work. Each request starts from a mailbox of its own, so what is asked depends on no
 * answer. The queues look at the clock: it has to show `TODAY`.
 */
export async function judgeAll(routeOf: RouteOf): Promise<Map<AgentName, Mark[]>> {
  const mail = await judgedMail()
  const marks = new Map<AgentName, Mark[]>()
  for (const name of Object.keys(JUDGED_AGENTS) as AgentName[]) {
    const { batchSize, items, judge }: JudgedAgent = JUDGED_AGENTS[name]
    const newMailbox = () => new JudgedMailbox(mail, { isReviewed: name !== 'reviewer' })
    const requests = Math.ceil(items(newMailbox()).length / batchSize)
    const judged = await mapBounded(Array.from({ length: requests }), REQUESTS_AT_ONCE, (_, index) => {
      const mailbox = newMailbox()
      const { db, journal } = mailbox
      const options = { db, journal, provider: routeOf(name, index + 1), profile: PROFILE, now: () => TODAY }
      const first = index * batchSize
      return judge(mailbox, items(mailbox).slice(first, first + batchSize), options)
    })
    marks.set(name, judged.flat())
  }
  return marks
}

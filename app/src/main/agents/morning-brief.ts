import type { Briefer } from '@tolvane/agents/briefer/briefer.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import { localDay } from '@tolvane/core/days.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { loggableError } from '@tolvane/core/failure-text.ts'
import type { ProviderAdapter } from '@tolvane/providers/provider.ts'
import type { AlertServices } from '../alerts/alert-services.ts'
import type { AgentRunner } from './agent-runner.ts'
import { DailyJob } from './daily-job.ts'
import { drainAgents } from './drain-agents.ts'

export interface MorningBriefOptions {
  readonly db: Db
  readonly runner: AgentRunner
  readonly briefer: Briefer
  /** Of the brief. */
  readonly provider: ProviderAdapter
  readonly clock: Clock
  readonly isOnline: () => boolean
  readonly alerts: AlertServices
}

/** Each morning the agents first catch up, so that the brief tells of all the mail of the night. */
export function morningBrief(options: MorningBriefOptions): DailyJob {
  const { db, runner, briefer, provider, clock, isOnline, alerts } = options
  const { notifyReviewed, remoteAlerts } = alerts
  return new DailyJob({
    hour: 6,
    minute: 15,
    clock,
    isReady: isOnline, // a machine that has just woken takes a while to find its network
    async run(dueAt) {
      await drainAgents({ db, runner, notifyReviewed }, 'brief')
      const { available, reason = 'its route is unavailable' } = await provider.available()
      if (!db.open) return
      if (!available) return console.warn(`[brief] not written: ${reason}`)
      const brief = await briefer.generate()
      if (!brief) return console.debug('[brief] nothing classified yet, skipped')
      // One that comes a day late must not take the place of the next.
      await remoteAlerts.queueMorningDigest({ forDate: localDay(dueAt), narrative: brief.narrative })
      console.debug(`[brief] built for ${brief.forDate} from ${brief.messagesRead} messages`)
    },
    onError(error) {
      if (db.open) console.error('[brief] failed:', loggableError(error))
    },
  })
}

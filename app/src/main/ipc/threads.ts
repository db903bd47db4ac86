import type { ThreadCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import type { Handlers } from './handlers.ts'

export function threadHandlers({
  mail,
  triage,
}: Services): Handlers<Pick<ThreadCalls, 'routeCounts' | 'triageCounts'>> {
  return {
    routeCounts: () => mail.routeCounts(),
    triageCounts: () => triage.counts(),
  }
}

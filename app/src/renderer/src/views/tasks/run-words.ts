import type { ChaserOutcome, TaskerOutcome } from '#shared/views/agent-runs.ts'
import { plural } from '../../components/plural.ts'
import { passMeta } from '../../window/agent-runs/pass-meta.ts'

export function taskerReport({ scanned, created, declined, ...pass }: TaskerOutcome): string {
  const discarded = declined > 0 ? `, discarded ${declined} below the confidence floor` : ''
  return `Read ${plural(scanned, 'thread')}, created ${plural(created, 'task')}${discarded}${passMeta(pass)}`
}

export function chaserReport({ scanned, nudged, skipped, limitReached, ...pass }: ChaserOutcome): string {
  const left = skipped > 0 ? `, left ${skipped} alone` : ''
  const stopped = limitReached ? ' · stopped early: the subscription has no usage left right now' : ''
  const meta = `${passMeta({ ...pass, limitReached: false })} · nothing sent${stopped}`
  return `Read ${plural(scanned, 'overdue task')}, queued ${plural(nudged, 'nudge')}${left}${meta}`
}

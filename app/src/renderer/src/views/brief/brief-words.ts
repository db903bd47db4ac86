import type { DailyBrief } from '#shared/views/brief.ts'
import { formatWhen } from '../../components/format-when.ts'
import { plural } from '../../components/plural.ts'

const weekday = new Intl.DateTimeFormat(undefined, { weekday: 'long' })

export function briefTitle(now = new Date()): string {
  return `${weekday.format(now)} brief`
}

export function briefMeta(brief: DailyBrief | null): string {
  if (!brief) return 'built at 06:15 each morning'
  return `summary written ${formatWhen(brief.generatedAt)} · ${plural(brief.messagesRead, 'message')} read overnight`
}

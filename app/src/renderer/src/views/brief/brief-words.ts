import { BRIEF_TIME, clockText } from '#shared/daily-times.ts'
import type { DailyBrief } from '#shared/views/brief.ts'
import { formatWhen } from '../../components/format-when.ts'
import { localFormat } from '../../components/local-format.ts'
import { plural } from '../../components/plural.ts'

const weekday = localFormat({ weekday: 'long' })

export function briefTitle(now = new Date()): string {
  return `${weekday.format(now)} brief`
}

export function briefMeta(brief: DailyBrief | null): string {
  if (!brief) return `built at ${clockText(BRIEF_TIME)} each morning`
  return `summary written ${formatWhen(brief.generatedAt)} · ${plural(brief.messagesRead, 'message')} read overnight`
}

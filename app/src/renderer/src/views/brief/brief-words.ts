import type { DailyBrief } from '#shared/views/brief.ts'
import { formatWhen } from '../../components/format-when.ts'

const weekday = new Intl.DateTimeFormat(undefined, { weekday: 'long' })

export function briefTitle(now = new Date()): string {
  return `${weekday.format(now)} brief`
}

export function briefMeta(brief: DailyBrief | null): string {
  if (!brief) return 'built at 06:15 each morning'
  return `summary written ${formatWhen(brief.generatedAt)} · ${messages(brief.messagesRead)} read overnight`
}

export function messages(count: number, kind = ''): string {
  return `${count} ${kind}message${count === 1 ? '' : 's'}`
}

import { createContext, use } from 'react'
import type { TriageRow } from '#shared/views/triage.ts'
import { deadlineEnd } from '../../../components/deadline.ts'
import { formatWhen } from '../../../components/format-when.ts'
import { DueDate } from '../../../rows/cells/DueDate.tsx'
import { UrgencyMeter } from '../../../rows/cells/UrgencyMeter.tsx'
import { NODE_TONE } from '../node-look.ts'
import type { SpineNodeKey } from '../spine.ts'

// All in a row that time changes. With each minute only these are drawn anew, and not a thousand rows.

/** The instant that the whole queue is drawn for. */
export const Now = createContext(new Date())

export function When({ at }: { readonly at: string }) {
  return <time dateTime={at}>{formatWhen(at, use(Now))}</time>
}

export function DueBy({ deadline }: { readonly deadline: string | undefined }) {
  return <DueDate word="by" deadline={deadline} now={use(Now)} />
}

/** How much of the time is over, or where no time is set, how much it matters. */
export function Urgency({ item, node }: { readonly item: TriageRow; readonly node: SpineNodeKey }) {
  const now = use(Now)
  const end = deadlineEnd(item.deadlineAt)
  if (item.held) return null
  if (!end) return <UrgencyMeter tone="var(--text-dim)" score={item.urgencyScore} />
  const tone = NODE_TONE[node] ?? 'var(--text-dim)'
  return <UrgencyMeter tone={tone} from={item.lastMessageAt} to={end.toISOString()} now={now} />
}

import type { ViewPrefs } from '#shared/views/preferences.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { deadlineEnd } from '../../components/deadline.ts'

/** The nodes of Triage, by when a thread stops mattering. */
export const SPINE_ORDER = ['held', 'overdue', 'today', 'this-week', 'later', 'no-deadline', 'handled'] as const

export type SpineNodeKey = (typeof SPINE_ORDER)[number]

export const SPINE_LABEL: Readonly<Record<SpineNodeKey, string>> = {
  held: 'HELD FOR YOU',
  overdue: 'OVERDUE',
  today: 'TODAY',
  'this-week': 'THIS WEEK',
  later: 'LATER',
  'no-deadline': 'NO DEADLINE',
  handled: 'HANDLED',
}

/** Those that the user can close. The store keeps no others. */
export const COLLAPSIBLE: ViewPrefs['triageCollapsed'] = ['no-deadline', 'handled']

export type SpineInput = Pick<TriageRow, 'deadlineAt' | 'held' | 'category' | 'urgencyScore'>

const WEEK_MS = 7 * 86_400_000

/**
 * The node of a row. The store sorts by the same groups before it cuts the queue (`TriageRepo.queue`), and the colour of a
 * deadline asks in the same order (`deadlineTone`): change one, change all.
 */
export function whenItStopsMattering(row: SpineInput, now: Date): SpineNodeKey {
  if (row.held) return 'held'
  if (row.category === 'fyi' || row.category === 'untracked') return 'handled'
  const end = deadlineEnd(row.deadlineAt)
  if (!end) return 'no-deadline'
  if (end < now) return 'overdue'
  if (end.toDateString() === now.toDateString()) return 'today'
  return end.getTime() - now.getTime() <= WEEK_MS ? 'this-week' : 'later'
}

/** The nodes that have rows. What ends first comes first; where nothing ends, what is most urgent. */
export function toSpine<Row extends SpineInput>(rows: readonly Row[], now: Date): [SpineNodeKey, Row[]][] {
  const nodes = Map.groupBy(rows, (row) => whenItStopsMattering(row, now))
  return SPINE_ORDER.flatMap((node): [SpineNodeKey, Row[]][] => {
    const members = nodes.get(node)
    return members ? [[node, inOrder(node, members)]] : []
  })
}

function inOrder<Row extends SpineInput>(node: SpineNodeKey, rows: readonly Row[]): Row[] {
  if (node === 'held' || COLLAPSIBLE.some((each) => each === node)) {
    return rows.toSorted((a, b) => b.urgencyScore - a.urgencyScore)
  }
  const end = ({ deadlineAt }: Row) => deadlineEnd(deadlineAt)?.getTime() ?? 0 // all of them have one
  return rows
    .map((row) => ({ row, end: end(row) }))
    .sort((a, b) => a.end - b.end)
    .map(({ row }) => row)
}

import type { TriageRow } from '#shared/views/triage.ts'
import { COLLAPSIBLE, type SpineNodeKey, toSpine } from './spine.ts'

/** A node as it is drawn. */
export interface DrawnNode {
  readonly node: SpineNodeKey
  /** Of all its rows, drawn or not. */
  readonly count: number
  readonly rows: readonly TriageRow[]
  /** Undefined for a node that is always open. */
  readonly isOpen: boolean | undefined
  /** How many of an open node are not drawn. */
  readonly rest: number
}

export interface SpineView {
  readonly collapsed: readonly SpineNodeKey[]
  readonly handledShown: number
  /** Threads that are drawn in any case. */
  readonly kept: ReadonlySet<string>
}

export function drawnSpine(
  rows: readonly TriageRow[],
  now: Date,
  { collapsed, handledShown, kept }: SpineView,
): DrawnNode[] {
  return toSpine(rows, now).map(([node, members]) => {
    const isOpen = COLLAPSIBLE.some((each) => each === node) ? !collapsed.includes(node) : undefined
    const limit = isOpen === false ? 0 : node === 'handled' ? handledShown : members.length
    const drawn = members.filter(({ threadId }, place) => place < limit || kept.has(threadId))
    return { node, count: members.length, rows: drawn, isOpen, rest: isOpen ? members.length - drawn.length : 0 }
  })
}

import type { SpineNodeKey } from './spine.ts'

/** Red is for a deadline that is over. The nodes below take the gutter's own colour. */
export const NODE_TONE: Readonly<Partial<Record<SpineNodeKey, string>>> = {
  held: 'var(--waiting)',
  overdue: 'var(--decision)',
  today: 'var(--waiting)',
  'this-week': 'var(--text-dim)',
}

/** Their rows are cards. `data-shape` tells the style sheet. */
export const ROOMY_NODES: ReadonlySet<SpineNodeKey> = new Set(['held', 'overdue'])

import type { LabelStateView } from '#shared/views/mailbox.ts'

/** How many of the conversation's messages carry the label. */
export type LabelState = LabelStateView['state']

/** What is to become of it; undefined leaves it as it is. */
export type LabelChoice = 'add' | 'remove' | undefined

/** One press further. The first one always changes something. */
export function nextChoice(state: LabelState, choice: LabelChoice): LabelChoice {
  const order: readonly LabelChoice[] = state === 'all' ? [undefined, 'remove', 'add'] : [undefined, 'add', 'remove']
  return order[(order.indexOf(choice) + 1) % order.length]
}

export interface LabelMark {
  readonly symbol: '✓' | '−' | '□'
  readonly words: string
  readonly checked: boolean | 'mixed'
}

const ON = { symbol: '✓', checked: true } as const
const OFF = { symbol: '□', checked: false } as const

export function labelMark(state: LabelState, choice: LabelChoice): LabelMark {
  if (choice === 'add') return { ...ON, words: 'Add' }
  if (choice === 'remove') return { ...OFF, words: 'Remove' }
  if (state === 'all') return { ...ON, words: 'Applied to all' }
  return state === 'some' ? { symbol: '−', checked: 'mixed', words: 'Mixed' } : { ...OFF, words: 'Not applied' }
}

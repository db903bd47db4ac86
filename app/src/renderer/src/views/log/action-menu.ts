import type { Verdict } from '#shared/views/values.ts'
import type { MenuItem } from '../../components/menu/menu-items.ts'

/** An entry of the journal, as its menu sees it. */
export interface ActionMenuTarget {
  readonly id: string
  readonly summary: string
  /** `system` is the user. */
  readonly agent: string
  readonly reversible: boolean
  readonly undoneAt?: string
  /** It changed the mailbox itself. */
  readonly hasSideEffect: boolean
  readonly verdict?: Verdict
}

export interface ActionMenuContext {
  readonly busy: boolean
}

export interface ActionMenuActions {
  readonly undo: () => void
  readonly judge: (verdict: Verdict) => void
}

/** What can be done about an entry of the activity log: take it back, and tell its agent whether it was right. */
export function buildActionMenu(
  target: ActionMenuTarget,
  { busy }: ActionMenuContext,
  { undo, judge }: ActionMenuActions,
): readonly MenuItem[] {
  const note = whyItStays(target)
  const disabled = busy || note !== undefined
  const undoItem: MenuItem = { kind: 'item', id: 'undo', label: 'Undo this', hint: 'u', note, disabled, run: undo }
  if (target.agent === 'system') return [undoItem] // nobody would learn from the answer

  const verdictItem = (id: Verdict, label: string): MenuItem => {
    return { kind: 'item', id, label, check: target.verdict === id, disabled: busy, run: () => judge(id) }
  }
  return [
    undoItem,
    { kind: 'separator', id: 'sep-verdict' },
    { kind: 'label', id: 'label-verdict', text: 'Was this right?' },
    verdictItem('good', 'Good call'),
    verdictItem('wrong', 'Wrong'),
  ]
}

/** The reason that will never pass comes first. */
function whyItStays({ hasSideEffect, undoneAt, reversible }: ActionMenuTarget): string | undefined {
  if (hasSideEffect) return 'This left the machine. Nothing recalls a sent message.'
  if (undoneAt) return 'Already undone.'
  return reversible ? undefined : 'Recorded with no way back — there is no prior state to restore.'
}

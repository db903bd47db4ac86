/*
 * Builds the context menu of one statement from its state, without running anything itself. The
 * entries carry the callbacks they were given, and a busy menu keeps all of them but disabled.
 */
import type { MemoryItem } from '#shared/views/memory.ts'
import { addSeparator, type MenuItem, trimTrailing } from '../../components/menu/menu-items.ts'
import { plural } from '../../components/plural.ts'

/** A statement, as its menu sees it. */
export type MemoryMenuTarget = Pick<MemoryItem, 'id' | 'statement' | 'confirmed' | 'confidence' | 'useCount'>

export interface MemoryMenuContext {
  readonly busy: boolean
}

export interface MemoryMenuActions {
  readonly confirm: () => void
  readonly edit: () => void
  readonly forget: () => void
}

/** What can be done about a statement that the agents have learned. */
export function buildMemoryMenu(
  { confirmed, confidence, useCount }: MemoryMenuTarget,
  { busy: disabled }: MemoryMenuContext,
  { confirm, edit, forget }: MemoryMenuActions,
): readonly MenuItem[] {
  const items: MenuItem[] = []
  if (!confirmed) {
    // The hint shows how sure the agents were, which matters only while the user has yet to
    // decide.
    items.push({ kind: 'item', id: 'confirm', label: 'Yes, that is right', hint: confidence, disabled, run: confirm })
  }
  const editLabel = confirmed ? 'Correct the wording…' : 'Nearly — let me fix it…'
  items.push({ kind: 'item', id: 'edit', label: editLabel, disabled, run: edit })
  addSeparator(items, 'sep-forget')
  // The use count replaces the plain warning when there is one: 4 gives "Agents have used this 4
  // times."
  const note = `Deleted for good. ${useCount > 0 ? `Agents have used this ${plural(useCount, 'time')}.` : 'There is no undo for this one.'}`
  items.push({ kind: 'item', id: 'forget', label: 'Forget this', note, danger: true, disabled, run: forget })
  return trimTrailing(items)
}

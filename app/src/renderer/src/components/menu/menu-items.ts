/** One entry of a menu. A pure function builds the list from the state of the row that the menu acts on. */
export type MenuItem = MenuAction | MenuRule | MenuHeading

export interface MenuAction {
  readonly kind: 'item'
  readonly id: string
  readonly label: string
  /** At the right end: a key, a count. */
  readonly hint?: string
  /** The tooltip. On a disabled item it says why it can't run now. */
  readonly note?: string
  /** Only on an item that also tells a state. */
  readonly check?: boolean
  readonly disabled: boolean
  readonly danger?: boolean
  readonly run: () => void
}

export interface MenuRule {
  readonly kind: 'separator'
  readonly id: string
}

export interface MenuHeading {
  readonly kind: 'label'
  readonly id: string
  readonly text: string
}

/** Adds nothing where it would begin the menu or follow another separator. */
export function addSeparator(items: MenuItem[], id: string): void {
  const last = items.at(-1)
  if (last && last.kind !== 'separator') items.push({ kind: 'separator', id })
}

/** The last step of a builder: a group that came out empty takes its heading and its rule with it. */
export function trimTrailing(items: MenuItem[]): MenuItem[] {
  while (items.length > 0 && items.at(-1)?.kind !== 'item') items.pop()
  return items
}

/** The rows of a drawn menu in their order, disabled ones included. */
export function menuRows(menu: Element | null): HTMLElement[] {
  return [...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]') ?? [])]
}

/** Where the focus begins. A menu that begins with choices opens on the one that holds. */
export function firstRow(menu: Element | null): HTMLElement | undefined {
  const rows = menuRows(menu).filter(isEnabled)
  const held = rows[0]?.role === 'menuitemradio' && rows.find((row) => row.ariaChecked === 'true')
  return held || rows[0]
}

/** The enabled row that a key leads to, around both ends. Undefined for a key that leads nowhere. */
export function rowAfter(
  key: string,
  rows: readonly HTMLElement[],
  focused: HTMLElement | null,
): HTMLElement | undefined {
  const at = focused ? rows.indexOf(focused) : -1
  switch (key) {
    case 'ArrowDown':
      return [...rows.slice(at + 1), ...rows].find(isEnabled)
    case 'ArrowUp':
      return [...rows, ...rows.slice(0, Math.max(at, 0))].findLast(isEnabled)
    case 'Home':
      return rows.find(isEnabled)
    case 'End':
      return rows.findLast(isEnabled)
  }
}

function isEnabled(row: HTMLElement): boolean {
  return row.ariaDisabled !== 'true'
}

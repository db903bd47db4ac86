export function menuRows(panel: HTMLElement | null): HTMLElement[] {
  return [...(panel?.querySelectorAll<HTMLElement>('[role^="menuitem"]') ?? [])]
}

/** Where a key leads from the focused row; undefined for other keys. Up and Down wrap. */
export function rowAfter(key: string, rows: readonly HTMLElement[], focused: Element | null): HTMLElement | undefined {
  const at = rows.indexOf(focused as HTMLElement)
  switch (key) {
    case 'ArrowDown':
      return rows[(at + 1) % rows.length]
    case 'ArrowUp':
      return rows.at(Math.max(at, 0) - 1)
    case 'Home':
      return rows[0]
    case 'End':
      return rows.at(-1)
  }
}

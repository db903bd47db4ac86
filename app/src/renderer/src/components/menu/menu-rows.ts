import type { KeyboardEvent } from 'react'

/** The rows of a drawn menu that can be chosen, in their order. */
export function menuRows(menu: Element | null): HTMLElement[] {
  return [...(menu?.querySelectorAll<HTMLElement>('[role^="menuitem"]:not([aria-disabled])') ?? [])]
}

/** For a menu whose rows take the focus themselves: the arrow keys, Home and End lead from one to the other. */
export function walkMenuRows(event: KeyboardEvent<Element>): void {
  const rows = menuRows(event.currentTarget)
  const next = rowAfter(event.key, rows, rows.indexOf(document.activeElement as HTMLElement))
  if (!next) return
  event.preventDefault()
  next.focus()
}

/** Wraps at both ends. `at` is -1 while no row has the focus. */
function rowAfter(key: string, rows: readonly HTMLElement[], at: number): HTMLElement | undefined {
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

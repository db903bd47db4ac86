import type { KeyboardEvent } from 'react'

/**
 * Tab from the list itself goes to the first row in view, and so it does from a row that has been scrolled out of sight. The
 * browser would take the next one that is built, and throw the list back to it.
 */
export function tabIntoView(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== 'Tab' || event.shiftKey) return
  const list = event.currentTarget
  const view = list.getBoundingClientRect()
  const rows = [...list.querySelectorAll('.inbox-conversation')].map((row) => ({
    row,
    box: row.getBoundingClientRect(),
  }))
  const from = rows.find(({ row }) => row.contains(event.target as Node))
  if (from && from.box.bottom > view.top && from.box.top < view.bottom) return
  const first = rows.find(({ box }) => Math.round(box.top) >= Math.round(view.top))
  if (!first) return
  event.preventDefault()
  first.row.querySelector('input')?.focus()
}

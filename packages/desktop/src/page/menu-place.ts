import type { PageMenuGroup, PageMenuItem } from './messages.ts'

/** Where the open menu stands. `item` is null while only the bar is seen. */
export interface MenuPlace {
  readonly group: number
  readonly item: number | null
}

/** What a key does in an open menu: another place, the item there, or the end. */
export function stepFor(
  key: string,
  place: MenuPlace,
  groups: readonly PageMenuGroup[],
): MenuPlace | 'choose' | 'close' {
  const { group, item } = place
  const items = groups[group]?.items ?? []
  if (key === 'ArrowLeft' || key === 'ArrowRight') {
    const next = around(group + (key === 'ArrowLeft' ? -1 : 1), groups.length)
    return item === null || next === group ? { ...place, group: next } : firstIn(next, groups)
  }
  if (key === 'ArrowDown') return { group, item: nextCommand(items, item ?? -1, 1) }
  if (key === 'ArrowUp') return { group, item: nextCommand(items, item ?? items.length, -1) }
  if (key === 'Enter' || key === ' ') return item === null ? firstIn(group, groups) : 'choose'
  if (key === 'Escape') return item === null || groups.length === 1 ? 'close' : { group, item: null }
  if (key === 'Alt' || key === 'F10' || key === 'Tab') return 'close'
  const named = item === null ? groupOfLetter(key, groups) : -1
  return named < 0 ? place : firstIn(named, groups)
}

export function firstIn(group: number, groups: readonly PageMenuGroup[]): MenuPlace {
  return { group, item: nextCommand(groups[group]?.items ?? [], -1, 1) }
}

/** The group whose label has "&" before that letter, or -1. */
export function groupOfLetter(letter: string, groups: readonly PageMenuGroup[]): number {
  if (letter.length !== 1) return -1
  return groups.findIndex(({ label }) => label.toLowerCase().includes(`&${letter.toLowerCase()}`))
}

function nextCommand(items: readonly PageMenuItem[], from: number, step: 1 | -1): number {
  let next = from
  do next = around(next + step, items.length)
  while (items[next]?.kind === 'separator')
  return next
}

function around(index: number, length: number): number {
  return (index + length) % length
}

import type { KeyboardEvent } from 'react'
import type { Movable } from './reorder.ts'

/** The row or the heading that something in it belongs to. */
export function movableAt(target: EventTarget): Movable | null {
  const element = target instanceof Element && target.closest<HTMLElement>('[data-item], [data-section]')
  if (!element) return null
  const { item, section } = element.dataset
  return item === undefined ? { kind: 'section', id: section ?? '' } : { kind: 'item', id: item }
}

/** What a key moves by one place. A button in a row keeps its keys, one in a heading doesn't. */
export function stepOf(event: KeyboardEvent): { readonly moved: Movable; readonly delta: 1 | -1 } | null {
  if (!event.altKey || event.defaultPrevented || (event.key !== 'ArrowUp' && event.key !== 'ArrowDown')) return null
  const moved = movableAt(event.target)
  if (!moved || (moved.kind === 'item' && (event.target as Element).closest('button'))) return null
  return { moved, delta: event.key === 'ArrowDown' ? 1 : -1 }
}

/** A row itself, and of a heading its first control. */
export function focusStopOf({ kind, id }: Movable, list: Element | null): HTMLElement | undefined {
  const elements = [...(list?.querySelectorAll<HTMLElement>(`[data-${kind}]`) ?? [])]
  const element = elements.find(({ dataset }) => dataset[kind] === id)
  return kind === 'item' ? element : (element?.querySelector('button') ?? undefined)
}

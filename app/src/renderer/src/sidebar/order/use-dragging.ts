import { type DragEvent, useRef, useState } from 'react'
import { isRouteSection } from '../routes/route-queues.ts'
import { movableAt } from './movable-elements.ts'
import { isSame, type Movable } from './reorder.ts'

export interface Dragging {
  /** For the element around all sections. */
  readonly events: {
    readonly onDragStart: (event: DragEvent) => void
    readonly onDragOver: (event: DragEvent) => void
    readonly onDragLeave: (event: DragEvent) => void
    readonly onDrop: (event: DragEvent) => void
    readonly onDragEnd: () => void
  }
  /** Has the line that shows where a drop would put things. */
  readonly target: Movable | null
}

/** Rows and headings that are dragged onto each other. What comes from anywhere else changes nothing. */
export function useDragging(onStart: () => void, onDrop: (held: Movable, target: Movable) => void): Dragging {
  const held = useRef<Movable | null>(null) // known at once: the drop may come before the screen is drawn again
  const [target, setTarget] = useState<Movable | null>(null)
  const end = () => {
    held.current = null
    setTarget(null)
  }
  const events: Dragging['events'] = {
    onDragStart(event) {
      const { target: source } = event
      const movable = movableAt(source)
      if (!(source instanceof Element && source.matches('[draggable="true"]')) || !movable) return // text, or a picture
      if (source.querySelector('input:focus')) return event.preventDefault() // the mouse selects text in a name
      onStart()
      held.current = movable
      const transfer: DataTransfer | undefined = event.dataTransfer // one that a script made may have none
      if (!transfer) return
      transfer.effectAllowed = 'move'
      transfer.setData('text/plain', `${movable.kind}:${movable.id}`)
    },
    onDragOver(event) {
      const over = movableAt(event.target)
      if (!over) return
      event.preventDefault()
      const next = showsLine(held.current, over) ? over : null
      if (!isSame(target, next)) setTarget(next)
    },
    onDragLeave({ currentTarget, relatedTarget }) {
      if (!(relatedTarget instanceof Node && currentTarget.contains(relatedTarget))) setTarget(null)
    },
    onDrop(event) {
      const over = movableAt(event.target)
      if (!over) return
      event.preventDefault()
      event.stopPropagation()
      if (held.current) onDrop(held.current, over)
      end()
    },
    onDragEnd: end,
  }
  return { events, target }
}

function showsLine(held: Movable | null, target: Movable): boolean {
  if (held?.kind === 'item') return true
  return held !== null && target.kind === 'section' && !isRouteSection(target.id)
}

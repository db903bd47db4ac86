import { type DragEvent, useState } from 'react'

export interface FileDrop {
  /** Files are held over the element, or are being taken in. */
  readonly isOver: boolean
  readonly handlers: {
    readonly onDragOver?: (event: DragEvent) => void
    readonly onDragLeave?: (event: DragEvent) => void
    readonly onDrop?: (event: DragEvent) => void
  }
}

/** Takes files from outside. Text that is dragged from field to field is left alone, and so is all while `take` is null. */
export function useFileDrop(take: ((files: readonly File[]) => Promise<unknown>) | null): FileDrop {
  const [isOver, setIsOver] = useState(false)
  if (!take) {
    if (isOver) setIsOver(false)
    return { isOver: false, handlers: {} }
  }
  return {
    isOver,
    handlers: {
      onDragOver(event) {
        if (!event.dataTransfer.types.includes('Files')) return
        event.preventDefault()
        event.dataTransfer.dropEffect = 'copy'
        setIsOver(true)
      },
      onDragLeave({ currentTarget, relatedTarget }) {
        if (!currentTarget.contains(relatedTarget as Node | null)) setIsOver(false)
      },
      async onDrop(event) {
        const files = [...event.dataTransfer.files] // the list is empty once the event is over
        if (files.length === 0) return setIsOver(false)
        event.preventDefault()
        await take(files)
        setIsOver(false)
      },
    },
  }
}

/*
 * Draws one row of the rail, which opens its location on a click and can take dragged
 * conversations. Whether it takes them depends on `onDropThreads` alone: without it, drags pass
 * over with no highlight and the browser refuses the drop.
 */
import { type DragEvent, useState } from 'react'
import { SidebarIcon, type SidebarIconName } from '../../../components/icons/SidebarIcon.tsx'
import { droppedIds, THREADS_TYPE } from '../list/thread-drag.ts'
import './FolderButton.css'

export interface FolderButtonProps {
  readonly name: string
  /** With the names of the locations that it lies in. */
  readonly path?: string
  readonly icon: SidebarIconName
  /** How many locations it lies in. */
  readonly depth?: number
  readonly isCurrent: boolean
  readonly onOpen: () => void
  /** Conversations were dropped on it. Absent where none can go. */
  readonly onDropThreads?: (threadIds: readonly string[]) => void
}

export function FolderButton({
  name,
  path = name,
  icon,
  depth = 0,
  isCurrent,
  onOpen,
  onDropThreads,
}: FolderButtonProps) {
  const [isTarget, setIsTarget] = useState(false)
  // Serves both dragenter and dragover, since the browser allows a drop only where these are
  // cancelled. It checks the type alone, because the dragged data can't be read before the drop.
  const over = (event: DragEvent) => {
    if (!onDropThreads || !event.dataTransfer.types.includes(THREADS_TYPE)) return
    event.preventDefault()
    event.dataTransfer.dropEffect = 'move'
    setIsTarget(true)
  }
  const drop = (event: DragEvent) => {
    event.preventDefault()
    // No dragleave follows a drop, so the highlight would stay without this.
    setIsTarget(false)
    onDropThreads?.(droppedIds(event.dataTransfer))
  }
  // The indent starts at 10 pixels and grows by 12 a level: depth 2 gives 34.
  return (
    <button
      type="button"
      className="folder-button"
      style={{ paddingLeft: 10 + 12 * depth }}
      title={path}
      aria-current={isCurrent ? 'true' : undefined}
      data-drop-target={isTarget}
      onClick={onOpen}
      onDragEnter={over}
      onDragOver={over}
      onDragLeave={() => setIsTarget(false)}
      onDrop={drop}
    >
      <SidebarIcon name={icon} />
      <span className="folder-button__name">{name}</span>
    </button>
  )
}

import { useEffect, useRef, useState } from 'react'
import type { Navigate } from '../../window/view-ids.ts'
import type { Known } from '../status/read-system.ts'
import { PalettePanel } from './PalettePanel.tsx'

export interface CommandPaletteProps
  extends Pick<Known, 'status' | 'counts' | 'taskCounts' | 'draftCounts' | 'hasBriefToday'> {
  readonly open: boolean
  readonly onClose: () => void
  readonly veskEnabled: boolean
  readonly onNavigate: Navigate
  readonly onRefresh: () => void
  readonly onAskVesk: () => void
  readonly onSearchMail: (query: string) => void
  readonly onNewMessage: () => void
}

/** Every command, two keys away. It stays in the document until its exit has played, and opens anew each time. */
export function CommandPalette({ open, ...props }: CommandPaletteProps) {
  const [isShown, setShown] = useState(open)
  if (open && !isShown) setShown(true)

  /** For what takes the focus itself: as long as the palette is there, the rest of the window can't. */
  const afterClose = useRef<(() => void) | null>(null)
  useEffect(() => {
    if (isShown) return
    afterClose.current?.()
    afterClose.current = null
  }, [isShown])

  if (!isShown) return null
  return (
    <PalettePanel
      {...props}
      isClosing={!open}
      onClosed={() => setShown(false)}
      onCloseThen={(action) => {
        afterClose.current = action
        props.onClose()
      }}
    />
  )
}

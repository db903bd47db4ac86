import { useEffect, useRef, useState } from 'react'
import { PalettePanel, type PalettePanelProps } from './PalettePanel.tsx'

export interface CommandPaletteProps extends Omit<PalettePanelProps, 'isClosing' | 'onClosed' | 'onCloseThen'> {
  readonly open: boolean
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

import { useEffect, useState } from 'react'

export interface Palette {
  readonly isOpen: boolean
  readonly open: () => void
  readonly close: () => void
}

/** Ctrl or Cmd with K opens the command palette from anywhere. Once open, it takes its keys itself. */
export function usePalette(): Palette {
  const [isOpen, setIsOpen] = useState(false)
  useEffect(() => {
    const press = (event: KeyboardEvent) => {
      if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'k') {
        event.preventDefault()
        if (!event.repeat) setIsOpen((wasOpen) => !wasOpen)
      } else if (event.key === 'Escape') setIsOpen(false)
    }
    window.addEventListener('keydown', press)
    return () => window.removeEventListener('keydown', press)
  }, [])
  return { isOpen, open: () => setIsOpen(true), close: () => setIsOpen(false) }
}

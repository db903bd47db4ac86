import { useEffect } from 'react'
import { useLatest } from '../../hooks/use-latest.ts'

/**
 * A panel that leaves the focus on its row, or on a button there, closes by Escape from there too, before the list behind makes
 * anything of the key. Without a row Escape is left alone.
 */
export function useEscapeFromRow(row: HTMLElement | undefined, onDismiss: () => void): void {
  const latest = useLatest(onDismiss)
  useEffect(() => {
    if (!row) return
    const press = (event: KeyboardEvent) => {
      if (event.key !== 'Escape' || event.target !== row) return
      event.preventDefault()
      event.stopImmediatePropagation()
      latest.current?.()
    }
    window.addEventListener('keydown', press, true)
    return () => window.removeEventListener('keydown', press, true)
  }, [row, latest])
}

import { type RefObject, useEffect, useEffectEvent } from 'react'

/**
 * Escape closes the layer and nothing around it. Listeners on the window hear a key in the order in which they came, and this
 * one comes when the layer opens, never with a redraw. So of two layers the outer one hears first: it leaves the key to an
 * open dock inside it, to a modal layer above it, and to what answers the key itself.
 */
export function useLayerEscape(layer: RefObject<HTMLElement | null>, isOpen: boolean, close: () => void): void {
  const hear = useEffectEvent((event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isForAnother(event, layer.current)) return
    event.preventDefault()
    event.stopImmediatePropagation()
    close()
  })
  useEffect(() => {
    if (!isOpen) return
    const listen = (event: KeyboardEvent) => hear(event)
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [isOpen])
}

function isForAnother({ target, isComposing }: KeyboardEvent, layer: Element | null): boolean {
  if (isComposing || layer?.querySelector('[data-dock-open="true"]')) return true // an input method drops its word by it
  if (!(target instanceof Element)) return false
  const modal = target.closest('[aria-modal="true"]')
  return (modal !== null && !modal.contains(layer)) || target.closest('[data-handles-escape="true"]') !== null
}

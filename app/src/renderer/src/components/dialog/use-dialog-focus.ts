import { type KeyboardEvent, type RefObject, useEffect, useRef } from 'react'
import { focusStops, trapTab } from './focus-stops.ts'
import { returnFocus, useOpener } from './opener.ts'

export interface DialogFocus {
  readonly ref: RefObject<HTMLDivElement | null>
  readonly onKeyDown: (event: KeyboardEvent) => void
}

/**
 * For a small dialog that draws its own backdrop and panel: both values go on its root, which has the role "dialog" and
 * `aria-modal`. The control that should have the focus first carries `data-autofocus`.
 */
export function useDialogFocus(onClose: () => void): DialogFocus {
  const root = useRef<HTMLDivElement>(null)
  const opener = useOpener()
  useEffect(() => {
    // A press that opened the dialog moves the focus itself once its handlers are through.
    const enter = setTimeout(() => firstControl(root.current)?.focus())
    return () => {
      clearTimeout(enter)
      returnFocus(opener)
    }
  }, [opener])
  return {
    ref: root,
    onKeyDown(event) {
      if (event.key === 'Escape') {
        event.preventDefault()
        onClose()
      } else if (root.current && focusStops(root.current).length > 0) trapTab(event, root.current)
    },
  }
}

function firstControl(root: HTMLElement | null): HTMLElement | null {
  const find = (selector: string) => root?.querySelector<HTMLElement>(selector) ?? null
  return find('[data-autofocus]') ?? find('button:enabled, input:enabled')
}

import { useEffect, useEffectEvent, useRef } from 'react'
import { isShown } from '../../components/is-shown.ts'
import type { InboxState } from './state/inbox-state.ts'

type Pane = InboxState['pane']

/**
 * In a narrow window folders and list take turns, and the button that was pressed goes with its pane. The focus goes to the
 * other one then. The reader takes it by itself, and gives it back.
 */
export function usePaneFocus(pane: Pane, home: (pane: Pane) => HTMLElement | null | undefined): void {
  const last = useRef(pane)
  const follow = useEffectEvent(() => {
    const { activeElement } = document
    const isLost = !activeElement || activeElement === document.body || !isShown(activeElement)
    if (isLost) home(pane)?.focus({ preventScroll: true })
  })
  useEffect(() => {
    const before = last.current
    last.current = pane
    if (before !== pane && before !== 'reader' && pane !== 'reader') follow()
  }, [pane])
}

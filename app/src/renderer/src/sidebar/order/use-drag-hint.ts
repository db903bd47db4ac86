import { useState } from 'react'

const SEEN_KEY = 'tolvane.sidebar.drag-hint-seen'

/** Shows how rows are moved, until the user has moved one or closed the hint. */
export function useDragHint(): { readonly isShown: boolean; readonly dismiss: () => void } {
  const [isShown, setIsShown] = useState(() => !wasSeen())
  const dismiss = () => {
    if (!isShown) return
    setIsShown(false)
    remember()
  }
  return { isShown, dismiss }
}

function wasSeen(): boolean {
  try {
    return localStorage.getItem(SEEN_KEY) === 'true'
  } catch {
    return false // the browser keeps nothing for this page: the hint comes back with every start
  }
}

function remember(): void {
  try {
    localStorage.setItem(SEEN_KEY, 'true')
  } catch {
    // As above.
  }
}

import { useEffect, useState } from 'react'

interface OpenDialog {
  /** Something would be lost if it went with the view that it stands over. */
  isKept: boolean
  /** What waits for it. */
  onGone?: () => void
}

const openDialogs = new Set<OpenDialog>()

/** For every dialog, while it is there. */
export function useKeptDialog(isKept: boolean): void {
  const [dialog] = useState<OpenDialog>({ isKept })
  useEffect(() => {
    dialog.isKept = isKept
  }, [dialog, isKept])
  useEffect(() => {
    openDialogs.add(dialog)
    return () => {
      openDialogs.delete(dialog)
      dialog.onGone?.()
    }
  }, [dialog])
}

/**
 * Leaves the view once no dialog is open that must be kept. One that is waited for stays to its end, though it may no longer
 * be busy: it says how its work went. A later call takes the place of one that waits.
 */
export function leaveAfterDialogs(leave: () => void): void {
  const kept = [...openDialogs].find(({ isKept, onGone }) => isKept || onGone)
  if (kept) kept.onGone = () => leaveAfterDialogs(leave)
  else leave()
}

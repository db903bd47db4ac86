import { useCallback, useEffect, useRef, useState } from 'react'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { ViewPrefs } from '#shared/views/preferences.ts'

export interface ViewPrefsAccess {
  /** Undefined until they are known. Show nothing that depends on them before, or the user sees it change. */
  readonly prefs: ViewPrefs | undefined
  /** Always the same function. What it changes shows at once. */
  readonly update: (change: Partial<ViewPrefs>) => void
}

/** What this window knows of the stored preferences. A view that comes later starts with it. */
let lastKnown: ViewPrefs | undefined

/**
 * How the user has set up the views. Every component that asks has a copy of its own, which hears of the others' changes
 * when it is mounted anew.
 */
export function useViewPrefs(): ViewPrefsAccess {
  const [prefs, setPrefs] = useState(lastKnown)
  const changes = useRef<Partial<ViewPrefs>>({}) // made here; they hold over a read that was already on its way

  useEffect(() => {
    window.tolvane.viewPrefs().then(
      (stored) => {
        const read = { ...stored, ...changes.current }
        lastKnown = read
        setPrefs((shown) => (isSame(shown, read) ? shown : read)) // another object would make the views load again
      },
      () => setPrefs((shown) => shown ?? { ...DEFAULT_VIEW_PREFS, ...changes.current }),
    )
  }, [])

  const update = useCallback((change: Partial<ViewPrefs>) => {
    Object.assign(changes.current, change)
    if (lastKnown) lastKnown = { ...lastKnown, ...change }
    setPrefs((shown) => shown && { ...shown, ...change })
    window.tolvane.setViewPrefs(change).then(
      (stored) => {
        lastKnown = stored
      },
      () => {}, // not worth an error in front of the mail: the next visit shows what is stored
    )
  }, [])

  return { prefs, update }
}

function isSame(shown: ViewPrefs | undefined, read: ViewPrefs): boolean {
  return JSON.stringify(shown) === JSON.stringify(read)
}

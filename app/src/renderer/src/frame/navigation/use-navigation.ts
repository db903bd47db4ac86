import { useCallback, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import { leaveAfterDialogs } from '../../components/dialog/kept-dialogs.ts'
import type { Navigate, ViewId } from '../../window/view-ids.ts'
import { type NavigationState, type Place, placeAfter, shouldPushNavigation, viewFromHash } from './navigation.ts'

const START: Place = {
  view: 'triage',
  count: 0,
  triageFocus: undefined,
  triageThread: undefined,
  taskFocus: undefined,
  mailRouteFocus: undefined,
}

export interface Navigation extends Place {
  readonly navigate: Navigate
  /** The mail view has chosen another route by itself; undefined when it shows all mail. */
  readonly setMailRouteFocus: (route: string | undefined) => void
}

/**
 * Where the main window is. Every move inside the window makes a history entry; back, forward and an address set from
 * outside come in by the same door, so address and view can't disagree. A window whose address names no view shows Setup
 * once it is known that there is no mailbox.
 */
export function useNavigation(hasNoMailbox: boolean): Navigation {
  const [place, setPlace] = useState(firstPlace)
  const applyNavigation = useCallback<Navigate>((view, focus) => setPlace((from) => placeAfter(from, view, focus)), [])

  const navigate = useCallback<Navigate>(
    (view, focus) => {
      if (shouldPushNavigation(viewFromHash(), currentFocus(), view, focus)) {
        const state: NavigationState = focus === undefined ? {} : { focus }
        window.history.pushState(state, '', `#${view}`)
      }
      applyNavigation(view, focus)
    },
    [applyNavigation],
  )

  const setMailRouteFocus = useCallback((mailRouteFocus: string | undefined) => {
    const isOther = (mailRouteFocus ?? '') !== (currentFocus() ?? '')
    if (isOther && viewFromHash() === 'mail') keepFocus('mail', mailRouteFocus) // Back leads to what was shown last
    setPlace((from) => ({ ...from, mailRouteFocus }))
  }, [])

  const followAddress = useEffectEvent(() => {
    takeFocusFromHash()
    const beganWith = hasNoMailbox ? 'setup' : START.view
    const view = window.location.hash ? viewFromHash() : beganWith
    if (view) applyNavigation(view, currentFocus())
  })
  useEffect(() => {
    const readAddress = () => leaveAfterDialogs(() => followAddress())
    // Two entries of one view differ in their focus only: going between them changes no hash.
    window.addEventListener('hashchange', readAddress)
    window.addEventListener('popstate', readAddress)
    return () => {
      window.removeEventListener('hashchange', readAddress)
      window.removeEventListener('popstate', readAddress)
    }
  }, [])

  // Before the view that the window began with can be drawn without a mailbox.
  useLayoutEffect(() => {
    if (hasNoMailbox && !viewFromHash()) applyNavigation('setup')
  }, [hasNoMailbox, applyNavigation])

  return { ...place, navigate, setMailRouteFocus }
}

/** After a reload the window is where it was. */
function firstPlace(): Place {
  takeFocusFromHash()
  const view: ViewId | undefined = viewFromHash()
  return view ? placeAfter(START, view, currentFocus()) : START
}

/**
 * The background process can set nothing but the address, so it names a focus there, as in "#triage/all". That moves to
 * where the focus has its place. Asked for twice it is still a change of address, and the view hears of both.
 */
function takeFocusFromHash(): void {
  const [, view, focus] = /^#(\w+)\/(.+)$/.exec(window.location.hash) ?? []
  if (view && focus) keepFocus(view, decoded(focus))
}

/** In the history entry that the window is at. */
function keepFocus(view: string, focus: string | undefined): void {
  const state: NavigationState = focus === undefined ? {} : { focus }
  window.history.replaceState(state, '', `#${view}`)
}

/** What isn't encoded well is taken as it stands: without an answer here there would be no window. */
function decoded(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

function currentFocus(): string | undefined {
  const state: NavigationState | null = window.history.state // nobody else writes it
  return state?.focus
}

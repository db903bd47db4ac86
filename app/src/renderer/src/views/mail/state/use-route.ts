import { useEffect, useEffectEvent, useRef } from 'react'
import type { ViewPrefsAccess } from '../../../window/use-view-prefs.ts'
import { filtered, type Update } from './list-transitions.ts'

/** What ties the route filter to the sidebar. */
export interface RouteAccess {
  /** A route chosen elsewhere, '' for all mail; undefined lets the view go on with its own. */
  readonly routeFocus?: string
  /** Always the same function. */
  readonly onRouteChange?: (route?: string) => void
}

export interface RouteOptions extends RouteAccess {
  /** The list's filter. */
  readonly route: string
  readonly viewPrefs: ViewPrefsAccess
  /** The screen begins where the user had to leave it, with the route that was in force then, unless they chose one since. */
  readonly isResumed: boolean
}

/**
 * The route filter is also chosen in the sidebar, and kept from visit to visit. Returns what keeps the sidebar and the
 * preferences at a route that was chosen here.
 */
export function useRoute(
  { route, routeFocus, onRouteChange, viewPrefs, isResumed }: RouteOptions,
  update: Update,
): (route: string) => void {
  const { prefs, update: setPrefs } = viewPrefs
  const settle = (chosen: string) => {
    if (prefs?.mailRoute !== chosen) setPrefs({ mailRoute: chosen })
    onRouteChange?.(chosen || undefined)
  }
  const show = (chosen: string) => {
    if (chosen !== route) update(filtered({ route: chosen }))
  }

  const keepsOwn = useRef(isResumed && routeFocus === '')
  const follow = useEffectEvent((focus: string) => {
    if (!keepsOwn.current) show(focus)
    settle(keepsOwn.current ? route : focus)
    keepsOwn.current = false
  })
  useEffect(() => {
    if (routeFocus !== undefined) follow(routeFocus)
  }, [routeFocus])

  const stored = prefs?.mailRoute
  const restore = useEffectEvent((last: string) => {
    if (routeFocus === undefined && !isResumed) show(last)
  })
  useEffect(() => {
    if (stored !== undefined) restore(stored)
  }, [stored])
  return settle
}

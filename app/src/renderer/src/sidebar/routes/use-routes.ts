import { useState } from 'react'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { RouteList, ViewPrefs } from '#shared/views/preferences.ts'
import { useViewPrefs } from '../../window/use-view-prefs.ts'
import type { ViewId } from '../../window/view-ids.ts'
import { routeTabForFocus } from './route-queues.ts'

export interface Routes {
  readonly prefs: ViewPrefs
  /** What it changes is worked out from the preferences as they are then. */
  readonly change: (changed: (prefs: ViewPrefs) => Partial<ViewPrefs>) => void
  /** The list on screen. */
  readonly list: RouteList
  readonly showList: (list: RouteList) => void
}

/** How the user has arranged the routes. They see the list they chose, until the mail is narrowed to a route of the other. */
export function useRoutes(view: ViewId, focus: string | undefined): Routes {
  const { prefs, update } = useViewPrefs()
  const place = `${view}:${focus}`
  const [followed, setFollowed] = useState({ place, list: routeTabForFocus(view, focus) })
  if (followed.place !== place) setFollowed({ place, list: routeTabForFocus(view, focus) ?? followed.list })
  return {
    prefs: prefs ?? DEFAULT_VIEW_PREFS,
    change(changed) {
      if (prefs) update(changed(prefs)) // what is not known yet would be overwritten
    },
    list: followed.list ?? prefs?.routeTab ?? DEFAULT_VIEW_PREFS.routeTab,
    showList(list) {
      setFollowed({ place, list: undefined })
      update({ routeTab: list })
    },
  }
}

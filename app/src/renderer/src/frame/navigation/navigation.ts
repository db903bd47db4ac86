import { TASK_TABS, type TabId } from '../../views/tasks/task-tabs.ts'
import { TRIAGE_TABS, type TriageTab } from '../../views/triage/triage-tabs.ts'
import { ALL_VIEW_IDS, type ViewId } from '../../window/view-ids.ts'

/** What the main window shows. The view stands in its address, the rest in its history. */
export interface Place {
  readonly view: ViewId
  /** Of navigations so far. To ask for the same place again is one too: the user may have gone on within the view. */
  readonly count: number
  readonly triageFocus: TriageTab | undefined
  /** The thread that Triage is to bring into view. */
  readonly triageThread: string | undefined
  readonly taskFocus: TabId | undefined
  /** "branch:" or "vendor:" and a name, '' for all mail, or undefined while the mail view decides. */
  readonly mailRouteFocus: string | undefined
}

/** What a history entry of ours holds. One that came with a new address from outside holds nothing. */
export interface NavigationState {
  readonly focus?: string
}

/** What is shown of the view: the mail of one route, or a queue of Triage. */
export function focusOf({ view, mailRouteFocus, triageFocus }: Place): string | undefined {
  return view === 'mail' ? mailRouteFocus : triageFocus
}

/** The view that the window's own address names. */
export function viewFromHash(): ViewId | undefined {
  return navigationViewFromHash(window.location.hash, ALL_VIEW_IDS)
}

export function navigationViewFromHash<Id extends string>(hash: string, viewIds: readonly Id[]): Id | undefined {
  const name = hash.replace(/^#/, '')
  return viewIds.find((id) => id === name)
}

/** No focus and an empty one are two different things. */
export function shouldPushNavigation(
  currentView: string | undefined,
  currentFocus: string | undefined,
  nextView: string,
  nextFocus: string | undefined,
): boolean {
  return nextView !== currentView || nextFocus !== currentFocus
}

/** A focus that means nothing to the view is dropped. That of Triage is a tab, or a tab and a thread, as in "all/t1". */
export function placeAfter({ count, mailRouteFocus }: Place, view: ViewId, focus: string | undefined): Place {
  const [, name, triageThread] = (view === 'triage' && /^(\w+)(?:\/(.+))?$/.exec(focus ?? '')) || []
  const triageFocus = TRIAGE_TABS.find((tab) => tab === name)
  return {
    view,
    count: count + 1,
    triageFocus,
    triageThread: triageFocus && triageThread,
    taskFocus: view === 'tasks' ? TASK_TABS.find((tab) => tab === focus) : undefined,
    mailRouteFocus: view === 'mail' ? routeOf(focus) : mailRouteFocus,
  }
}

function routeOf(focus = ''): string {
  return /^(branch|vendor):/.test(focus) ? focus : ''
}

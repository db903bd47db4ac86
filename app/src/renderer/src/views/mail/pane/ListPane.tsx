/*
 * Puts together the header, alerts, selection bar, rows and foot for the chosen location, and
 * switches between two sources: drafts loaded here, and conversations held in the inbox state.
 * What the user does goes back through `update` as a transition, while rereading goes through
 * `reads`. The provider history is started here because select-all, the header, the waiting state
 * and the foot all depend on it. `listRef` is shared by the rows, the two scrolling hooks and the
 * places where the focus returns.
 */
import { type ReactNode, type RefObject, useRef } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'
import { Late } from '../../../components/Late.tsx'
import { useLoaded } from '../../../hooks/use-loaded.ts'
import { cameForward } from '../../../thread-dock/own-window.ts'
import { useOutsideChanges } from '../../../thread-dock/use-outside-changes.ts'
import { useSelectAll } from '../changes/use-select-all.ts'
import { DraftList } from '../drafts/DraftList.tsx'
import { ListComposer } from '../drafts/ListComposer.tsx'
import { InboxHeader } from '../header/InboxHeader.tsx'
import { listMeta } from '../header/list-meta.ts'
import { useProviderHistory } from '../history/use-provider-history.ts'
import { VirtualConversationList } from '../list/VirtualConversationList.tsx'
import { DRAFTS, locationTitle } from '../rail/locations.ts'
import type { RailToggle } from '../rail/use-rail-toggle.ts'
import { threadChecked, threadsSelected } from '../state/change-transitions.ts'
import { draftOpened } from '../state/draft-transitions.ts'
import { checkedThreads, listQuery, selectedCount } from '../state/inbox-state.ts'
import { searched, sorted } from '../state/list-transitions.ts'
import { conversationOpened, foldersShown, listShown } from '../state/reader-transitions.ts'
import type { InboxModel } from '../state/use-inbox.ts'
import { ListAlerts } from './ListAlerts.tsx'
import { ListFoot } from './ListFoot.tsx'
import { SelectionBar } from './SelectionBar.tsx'
import { useListPlace } from './use-list-place.ts'
import { useSteadyRows } from './use-steady-rows.ts'
import './ListPane.css'

/**
 * Stands in for the header's routes until the counts are there. Being one constant, it is the same
 * object on every render.
 */
const NO_ROUTES: RouteCountsView = { branches: [], vendors: [] }

export interface ListPaneProps {
  readonly inbox: InboxModel
  readonly listRef: RefObject<HTMLDivElement | null>
  /**
   * Besides the header's search field, this is the home that the draft list is given.
   */
  readonly searchRef: RefObject<HTMLInputElement | null>
  readonly railToggle: RailToggle
  /** What becomes of the user's changes. */
  readonly notes: ReactNode
  /**
   * Called both for changes noticed by `useOutsideChanges` and for those made in the composer
   * below the list.
   */
  readonly onDraftsChanged: () => void
}

/** The list with all that belongs to it. Under the reader it stays as it is, out of sight. */
export function ListPane({ inbox, listRef, searchRef, railToggle, notes, onDraftsChanged }: ListPaneProps) {
  const { state, update, reads } = inbox
  const { locationId, list, opened, composer } = state
  const pane = useRef<HTMLElement>(null)
  const isHidden = state.pane === 'reader'
  const onDrafts = locationId === DRAFTS
  // Another text as soon as either part differs, which tells the loader how recent the drafts must
  // be. The space keeps 1 and 12 apart from 11 and 2.
  const draftsAsOf = `${state.revision} ${state.draftChanges}`
  const drafts = useLoaded(onDrafts ? DRAFTS : null, () => window.tolvane.composeDrafts(1000), draftsAsOf)
  useOutsideChanges(drafts.value, onDraftsChanged)
  const routes = useLoaded('routes', () => window.tolvane.routeCounts())
  // Drafts have no provider search, and the provider must report it as available. Otherwise the
  // history hook gets null in place of a query.
  const canSearchProvider = !onDrafts && locationId !== '' && state.capabilities?.remoteSearch === 'available'
  const history = useProviderHistory(canSearchProvider ? listQuery(state) : null, reads.refreshList)
  // Called here and not in the bar, since the foot needs `isCounting` too.
  const all = useSelectAll(inbox, history)
  // Must come before `useSteadyRows`. Layout effects run in the order of their calls, so if the
  // pane reappears together with a reread list, the place is restored first and the rows are then
  // shifted from there.
  useListPlace(listRef, list?.query, isHidden)
  // With rows selected the list holds still even at its very top, where new mail would otherwise
  // push the selected rows down.
  useSteadyRows(listRef, list, selectedCount(state.selection) > 0)

  const written = drafts.value
  // Undefined while the drafts are unread, and the header then shows no meta text unless there is
  // a failure to go with it.
  const total = onDrafts ? written?.length : state.total
  // Only reading that reaches the provider can still bring rows to an empty list.
  const isComing = history.progress.isActive && !history.progress.isLocalOnly
  // Drafts are awaited until there is a value. Mail is awaited without a list, and also with 0
  // rows while the provider is still being read: calling the list empty would be too early then.
  // With 0 rows and a local-only history, the empty state shows at once.
  const isAwaited = onDrafts ? !written : !list || (list.rows.length === 0 && isComing)
  // A failure suppresses both the empty state and “Reading…”, so the alert alone explains the
  // missing rows.
  const failure = onDrafts ? drafts.message : state.listFailure
  const openDraft = async (draft: ComposeDraftView) => {
    // The draft opens in the composer here only if `cameForward` answers false. Otherwise this
    // window's state stays as it is, so the draft isn't open twice.
    if (!(await cameForward(draft.id))) update(draftOpened(draft))
  }
  return (
    <section
      ref={pane}
      className="list-pane"
      aria-label="Conversation list"
      hidden={isHidden}
      onFocus={() => update(listShown)} // whoever uses it finds it here when the window becomes narrow
    >
      <InboxHeader
        title={locationTitle(locationId, state.locations)}
        meta={
          total === undefined && !failure
            ? ''
            : listMeta({
                loaded: total != null,
                total: total ?? 0,
                drafts: onDrafts,
                hasMore: history.progress.hasMore,
              })
        }
        onMobileFolders={() => update(foldersShown)}
        railHidden={railToggle.isHidden}
        onShowRail={railToggle.show}
        showRailRef={railToggle.showRef}
        search={state.search}
        onSearch={(search) => update(searched(search))}
        searchRef={searchRef}
        filtersShown={!onDrafts}
        filters={state.filters}
        onFilters={inbox.filter}
        sort={state.sort}
        onSort={(sort) => update(sorted(sort))}
        routes={routes.value ?? NO_ROUTES}
      />
      <ListAlerts
        inbox={inbox}
        failure={failure}
        onRetry={onDrafts ? drafts.reload : reads.refreshList}
        routes={routes}
      />
      {!onDrafts && selectedCount(state.selection) > 0 && (
        <SelectionBar inbox={inbox} {...all} home={() => listRef.current} />
      )}
      <div className="list-pane__body">
        {notes}
        {onDrafts ? (
          written && <DraftList drafts={written} onOpen={openDraft} home={searchRef} />
        ) : (
          <VirtualConversationList
            rows={list?.rows ?? []}
            showEmpty={!isAwaited && !failure}
            selected={opened?.threadId}
            checked={checkedThreads(state)}
            route={state.filters.route}
            listRef={listRef}
            onOpen={(row) => update(conversationOpened(row))}
            onCheck={(threadId, isChecked) => update(threadChecked(threadId, isChecked))}
            onDrag={(threadIds) => update(threadsSelected(threadIds))}
          />
        )}
        {isAwaited && !failure && (
          <Late>
            <p className="list-pane__reading">Reading…</p>
          </Late>
        )}
      </div>
      {!onDrafts && <ListFoot inbox={inbox} history={history} isCounting={all.isCounting} />}
      {composer && (
        <ListComposer
          composer={composer}
          update={update}
          onChanged={onDraftsChanged}
          home={() =>
            pane.current?.querySelector(`[data-draft-id="${CSS.escape(composer.draftId)}"]`) ?? listRef.current
          }
        />
      )}
    </section>
  )
}

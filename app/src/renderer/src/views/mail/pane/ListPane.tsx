import type { ReactNode, Ref, RefObject } from 'react'
import type { RouteCountsView } from '#shared/views/triage.ts'
import { Late } from '../../../components/Late.tsx'
import { useLoaded } from '../../../hooks/use-loaded.ts'
import { DraftList } from '../../drafts/DraftList.tsx'
import { useSelectAll } from '../changes/use-select-all.ts'
import { InboxHeader } from '../header/InboxHeader.tsx'
import { listMeta } from '../header/list-meta.ts'
import { useProviderHistory } from '../history/use-provider-history.ts'
import { VirtualConversationList } from '../list/VirtualConversationList.tsx'
import { DRAFTS, locationTitle } from '../rail/locations.ts'
import type { RailToggle } from '../rail/use-rail-toggle.ts'
import { threadChecked, threadsSelected } from '../state/change-transitions.ts'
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

const NO_ROUTES: RouteCountsView = { branches: [], vendors: [] }

export interface ListPaneProps {
  readonly inbox: InboxModel
  readonly listRef: RefObject<HTMLDivElement | null>
  readonly searchRef: Ref<HTMLInputElement>
  readonly railToggle: RailToggle
  /** What becomes of the user's changes. */
  readonly notes: ReactNode
}

/** The list with all that belongs to it. Under the reader it stays as it is, out of sight. */
export function ListPane({ inbox, listRef, searchRef, railToggle, notes }: ListPaneProps) {
  const { state, update, reads } = inbox
  const { locationId, list, opened } = state
  const isHidden = state.pane === 'reader'
  const onDrafts = locationId === DRAFTS
  const drafts = useLoaded(onDrafts ? DRAFTS : null, () => window.tolvane.composeDrafts(1000), state.revision)
  const routes = useLoaded('routes', () => window.tolvane.routeCounts())
  const canSearchProvider = !onDrafts && locationId !== '' && state.capabilities?.remoteSearch === 'available'
  const history = useProviderHistory(canSearchProvider ? listQuery(state) : null, reads.refreshList)
  const all = useSelectAll(inbox, history)
  useListPlace(listRef, list?.query, isHidden)
  useSteadyRows(listRef, list)

  const written = drafts.value
  const total = onDrafts ? written?.length : state.total
  const isComing = history.progress.isActive && !history.progress.isLocalOnly
  const isAwaited = onDrafts ? !written : !list || (list.rows.length === 0 && isComing)
  const failure = onDrafts ? drafts.message : state.listFailure
  return (
    <section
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
            : listMeta({ loaded: total != null, total: total ?? 0, drafts: onDrafts })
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
          written && <DraftList drafts={written} />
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
    </section>
  )
}

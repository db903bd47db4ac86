/*
 * A header and a virtual list are joined by state that lives here: search, filters, sort, the open
 * row and the checked rows. The header changes the first three. Of these only the search text
 * narrows the rows, before they are counted for the header and handed to the list; from the
 * filters the list gets just the route. The list in turn reports opening, checking and dragging.
 */
import { type ReactNode, useRef, useState } from 'react'
import type { ConversationView, MailSortView } from '#shared/views/mailbox.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'
import type { InboxFilters } from '../src/views/mail/header/filters.ts'
import { InboxHeader } from '../src/views/mail/header/InboxHeader.tsx'
import { listMeta } from '../src/views/mail/header/list-meta.ts'
import { VirtualConversationList } from '../src/views/mail/list/VirtualConversationList.tsx'
import './ConversationPane.css'

/**
 * Sample counts for the route filter. The vendors fall by one each, from 'Pellmont 1' with 40
 * threads to 'Pellmont 12' with 29.
 */
const ROUTES: RouteCountsView = {
  branches: [
    { name: 'Kelby', threads: 1204 },
    { name: 'Harbour', threads: 88 },
  ],
  vendors: Array.from({ length: 12 }, (_, index) => ({ name: `Pellmont ${index + 1}`, threads: 40 - index })),
}
const NO_FILTERS: InboxFilters = { read: 'all', attachments: 'all', tracked: 'all', route: '' }

export interface ConversationPaneProps {
  readonly name: string
  readonly rows: readonly ConversationView[]
  /**
   * While false, the list is told not to show its empty state, so no rows yet is not taken for no
   * rows at all.
   */
  readonly isLoaded?: boolean
  /**
   * Like filters, read only for the first render. A later change of the prop leaves the pane's own
   * state as it is.
   */
  readonly checked?: readonly ConversationView[]
  readonly filters?: InboxFilters
  readonly railHidden?: boolean
  readonly height?: number
  /** Between the header and the list. */
  readonly children?: ReactNode
}

/** Header and list, as the mail screen puts them together. The header's choices are kept, and narrow nothing. */
export function ConversationPane({
  name,
  rows,
  isLoaded = true,
  checked: firstChecked = [],
  filters: firstFilters = NO_FILTERS,
  railHidden = false,
  height = 320,
  children,
}: ConversationPaneProps) {
  const list = useRef<HTMLDivElement>(null)
  const [search, setSearch] = useState('')
  const [filters, setFilters] = useState(firstFilters)
  const [sort, setSort] = useState<MailSortView>('date_desc')
  const [selected, setSelected] = useState<string>()
  const [checked, setChecked] = useState(new Set(firstChecked.map(({ threadId }) => threadId)))
  // Case is ignored on both sides. A row without a subject yields undefined, and so stays only
  // while the search is empty.
  const found = rows.filter(({ subject }) => subject?.toLowerCase().includes(search.toLowerCase()) ?? search === '')
  return (
    <section className="kit-pane" aria-label={name} style={{ height }}>
      <InboxHeader
        title="Inbox"
        meta={listMeta({ loaded: isLoaded, total: found.length, drafts: false })}
        filtersShown
        search={search}
        onSearch={setSearch}
        searchRef={null}
        filters={filters}
        onFilters={(change) => setFilters({ ...filters, ...change })}
        sort={sort}
        onSort={setSort}
        routes={ROUTES}
        railHidden={railHidden}
        onShowRail={() => {}}
        onMobileFolders={() => {}}
        showRailRef={null}
      />
      {children}
      <VirtualConversationList
        rows={found}
        showEmpty={isLoaded}
        selected={selected}
        checked={checked}
        route={filters.route}
        listRef={list}
        onOpen={({ threadId }) => setSelected(threadId)}
        onCheck={(threadId, isChecked) => {
          // The id is taken out first and then added again if checked, so it can't appear twice. A
          // new Set is needed, as React would skip the render for the same one changed in place.
          const others = [...checked].filter((id) => id !== threadId)
          setChecked(new Set(isChecked ? [...others, threadId] : others))
        }}
        onDrag={(threadIds) => setChecked(new Set(threadIds))}
      />
    </section>
  )
}

/*
 * Shows the filters in force and the sort order, and passes on what the user changes. The filters
 * and the order belong to the owner and come back as props. The read switch and the filter menu
 * report through `change`, which drops a choice already in force, while the sort rows make the
 * same check themselves. Pills are derived from the filters on each render.
 */
import { useRef } from 'react'
import type { MailSortView } from '#shared/views/mailbox.ts'
import type { RouteCountsView } from '#shared/views/triage.ts'
import { MenuRow } from '../../../components/menu/MenuRow.tsx'
import { Segments } from '../../../components/Segments.tsx'
import { FilterChoices } from './FilterChoices.tsx'
import { FilterPill } from './FilterPill.tsx'
import { activeFilterPills, clearedFilter, type InboxFilters } from './filters.ts'
import { HeaderMenu } from './HeaderMenu.tsx'
import { SORT_OPTIONS, sortLabel } from './sort-options.ts'
import './FilterLine.css'

export interface FilterLineProps {
  readonly filters: InboxFilters
  /** Only with what really changes: the list goes back to its beginning then. */
  readonly onFilters: (change: Partial<InboxFilters>) => void
  readonly sort: MailSortView
  /** Only with another order. */
  readonly onSort: (sort: MailSortView) => void
  readonly routes: RouteCountsView
}

const READ_STATES = [
  ['all', 'All'],
  ['unread', 'Unread'],
] as const

export function FilterLine({ filters, onFilters, sort, onSort, routes }: FilterLineProps) {
  const filterButton = useRef<HTMLButtonElement>(null)
  // The read state has its own switch and gets no pill, so it isn't counted: unread mail with
  // attachments from one vendor shows "Filter · 2".
  const pills = activeFilterPills(filters)
  const change = (wanted: Partial<InboxFilters>) => {
    if (!isInForce(wanted, filters)) onFilters(wanted)
  }
  return (
    <div className="inbox-filter-line" data-route={filters.route}>
      <div className="inbox-filter-line__filters">
        <Segments label="Show" options={READ_STATES} active={filters.read} onChoose={(read) => change({ read })} />
        <HeaderMenu
          trigger={filterButton}
          label={pills.length > 0 ? `Filter · ${pills.length}` : 'Filter'}
          name={pills.length > 0 ? `Filter, ${pills.length} active` : undefined}
        >
          <FilterChoices filters={filters} routes={routes} onPick={change} />
        </HeaderMenu>
        {pills.map(({ key, label }) => (
          <FilterPill
            key={key}
            label={label}
            onRemove={() => {
              filterButton.current?.focus() // the button that was pressed goes with its pill
              // This needs no check against the present filters, since a pill exists only while
              // its filter is set.
              onFilters(clearedFilter(key))
            }}
          />
        ))}
      </div>
      <HeaderMenu align="end" label={sortLabel(sort)} name={`Sort order: ${sortLabel(sort)}`}>
        {SORT_OPTIONS.map(({ value, label }) => (
          <MenuRow key={value} check={value === sort} onClick={() => value !== sort && onSort(value)}>
            {label}
          </MenuRow>
        ))}
      </HeaderMenu>
    </div>
  )
}

/**
 * True when each wanted field already has its value: { tracked: 'all' } is in force while
 * `tracked` is 'all'. A change without fields counts as in force as well, and so isn't reported.
 */
function isInForce(wanted: Partial<InboxFilters>, filters: InboxFilters): boolean {
  return Object.entries(wanted).every(([key, value]) => filters[key as keyof InboxFilters] === value)
}

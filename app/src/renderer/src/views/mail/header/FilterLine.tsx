import { useRef } from 'react'
import { MenuRow } from '../../../components/menu/MenuRow.tsx'
import { FilterChoices } from './FilterChoices.tsx'
import { FilterPill } from './FilterPill.tsx'
import { activeFilterPills, clearedFilter, type InboxFilters } from './filters.ts'
import { HeaderMenu } from './HeaderMenu.tsx'
import type { InboxHeaderProps } from './InboxHeader.tsx'
import { SORT_OPTIONS, sortLabel } from './sort-options.ts'
import './FilterLine.css'

export type FilterLineProps = Pick<InboxHeaderProps, 'filters' | 'onFilters' | 'sort' | 'onSort' | 'routes'>

const READ_STATES = [
  ['all', 'All'],
  ['unread', 'Unread'],
] as const

export function FilterLine({ filters, onFilters, sort, onSort, routes }: FilterLineProps) {
  const filterButton = useRef<HTMLButtonElement>(null)
  const pills = activeFilterPills(filters)
  const change = (wanted: Partial<InboxFilters>) => {
    if (!isInForce(wanted, filters)) onFilters(wanted)
  }
  return (
    <div className="inbox-filter-line" data-route={filters.route}>
      <div className="inbox-filter-line__filters">
        {/* biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields */}
        <div className="inbox-filter-line__switch" role="group" aria-label="Show">
          {READ_STATES.map(([read, label]) => (
            <button key={read} type="button" aria-pressed={filters.read === read} onClick={() => change({ read })}>
              {label}
            </button>
          ))}
        </div>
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

function isInForce(wanted: Partial<InboxFilters>, filters: InboxFilters): boolean {
  return Object.entries(wanted).every(([key, value]) => filters[key as keyof InboxFilters] === value)
}

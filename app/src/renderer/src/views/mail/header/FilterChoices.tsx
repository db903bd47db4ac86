/*
 * Builds the rows of the filter menu in three labelled groups, for attachments, tracking and
 * route. It holds no state: the check marks come from `filters`, and a press hands `onPick` a
 * change with a single field. A press on the row already in force is handed on too, so the owner
 * has to tell whether anything changes.
 */
import type { ReactNode } from 'react'
import type { RouteCount, RouteCountsView } from '#shared/views/triage.ts'
import { MenuLabel } from '../../../components/menu/MenuLabel.tsx'
import { MenuRow } from '../../../components/menu/MenuRow.tsx'
import { MenuSeparator } from '../../../components/menu/MenuSeparator.tsx'
import type { InboxFilters } from './filters.ts'

export interface FilterChoicesProps {
  readonly filters: InboxFilters
  readonly routes: RouteCountsView
  readonly onPick: (change: Partial<InboxFilters>) => void
}

const ATTACHMENTS = [
  ['all', 'Any'],
  ['with', 'With attachments'],
  ['without', 'Without attachments'],
] as const

const TRACKED = [
  ['all', 'Any'],
  ['tracked', 'Tracked'],
  ['untracked', 'Not tracked'],
] as const

/**
 * For the route, "any" is the empty string and not 'all', so that row is written out by hand. The
 * lists of branches and vendors appear only when they have entries.
 */
export function FilterChoices({ filters, routes, onPick }: FilterChoicesProps) {
  // Both lists share one filter field, so the kind is put before the name: a branch Kelby gives
  // "branch:Kelby", and a vendor of the same name stays a different choice.
  const routeChoices = (kind: 'branch' | 'vendor', counts: readonly RouteCount[]) =>
    counts.map(({ name, threads }) => {
      const route = `${kind}:${name}`
      return (
        <MenuRow
          key={name}
          check={filters.route === route}
          hint={threads.toLocaleString()}
          data-route-option={route}
          onClick={() => onPick({ route })}
        >
          {name}
        </MenuRow>
      )
    })
  return (
    <>
      <Group label="Attachments">
        {ATTACHMENTS.map(([attachments, label]) => (
          <MenuRow
            key={attachments}
            check={filters.attachments === attachments}
            onClick={() => onPick({ attachments })}
          >
            {label}
          </MenuRow>
        ))}
      </Group>
      <MenuSeparator />
      <Group label="AI-tracked">
        {TRACKED.map(([tracked, label]) => (
          <MenuRow key={tracked} check={filters.tracked === tracked} onClick={() => onPick({ tracked })}>
            {label}
          </MenuRow>
        ))}
      </Group>
      <MenuSeparator />
      <Group label="Branch or vendor">
        <MenuRow check={filters.route === ''} onClick={() => onPick({ route: '' })}>
          Any
        </MenuRow>
        {routes.branches.length > 0 && <Group label="Branches">{routeChoices('branch', routes.branches)}</Group>}
        {routes.vendors.length > 0 && <Group label="Vendors">{routeChoices('vendor', routes.vendors)}</Group>}
      </Group>
    </>
  )
}

/**
 * Groups can nest, as the branches do within the routes. The label is given twice, once to be seen
 * and once as the group's accessible name.
 */
function Group({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div role="group" aria-label={label}>
      <MenuLabel>{label}</MenuLabel>
      {children}
    </div>
  )
}

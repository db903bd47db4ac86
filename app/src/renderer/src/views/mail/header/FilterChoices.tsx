import type { ReactNode } from 'react'
import type { RouteCount, RouteCountsView } from '#shared/views/triage.ts'
import { MenuLabel } from '../../../components/menu/MenuLabel.tsx'
import { MenuSeparator } from '../../../components/menu/MenuSeparator.tsx'
import { Choice } from './Choice.tsx'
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

export function FilterChoices({ filters, routes, onPick }: FilterChoicesProps) {
  const routeChoices = (kind: 'branch' | 'vendor', counts: readonly RouteCount[]) =>
    counts.map(({ name, threads }) => {
      const route = `${kind}:${name}`
      return (
        <Choice
          key={name}
          checked={filters.route === route}
          hint={threads.toLocaleString()}
          routeOption={route}
          onPick={() => onPick({ route })}
        >
          {name}
        </Choice>
      )
    })
  return (
    <>
      <Group label="Attachments">
        {ATTACHMENTS.map(([attachments, label]) => (
          <Choice
            key={attachments}
            checked={filters.attachments === attachments}
            onPick={() => onPick({ attachments })}
          >
            {label}
          </Choice>
        ))}
      </Group>
      <MenuSeparator />
      <Group label="AI-tracked">
        {TRACKED.map(([tracked, label]) => (
          <Choice key={tracked} checked={filters.tracked === tracked} onPick={() => onPick({ tracked })}>
            {label}
          </Choice>
        ))}
      </Group>
      <MenuSeparator />
      <Group label="Branch or vendor">
        <Choice checked={filters.route === ''} onPick={() => onPick({ route: '' })}>
          Any
        </Choice>
        {routes.branches.length > 0 && <Group label="Branches">{routeChoices('branch', routes.branches)}</Group>}
        {routes.vendors.length > 0 && <Group label="Vendors">{routeChoices('vendor', routes.vendors)}</Group>}
      </Group>
    </>
  )
}

function Group({ label, children }: { readonly label: string; readonly children: ReactNode }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div role="group" aria-label={label}>
      <MenuLabel>{label}</MenuLabel>
      {children}
    </div>
  )
}

import type { CalendarEntryKind } from '#shared/views/calendar.ts'
import type { ViewPrefsAccess } from '../../window/use-view-prefs.ts'
import { FILTERS, toggledKinds } from './calendar-entries.ts'
import './KindFilters.css'

export interface KindFiltersProps {
  readonly kinds: readonly CalendarEntryKind[]
  readonly includeCompleted: boolean
  readonly update: ViewPrefsAccess['update']
}

export function KindFilters({ kinds, includeCompleted, update }: KindFiltersProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="kind-filters" role="group" aria-label="Calendar filters">
      {FILTERS.map(({ kind, label }) => (
        <button
          key={kind}
          type="button"
          data-kind={kind}
          aria-pressed={kinds.includes(kind)}
          onClick={() => update({ calendarKinds: toggledKinds(kinds, kind) })}
        >
          {label}
        </button>
      ))}
      <label>
        <input
          type="checkbox"
          checked={includeCompleted}
          onChange={({ target }) => update({ calendarIncludeCompleted: target.checked })}
        />
        Include completed
      </label>
    </div>
  )
}

import './FilterPill.css'

export interface FilterPillProps {
  readonly label: string
  readonly onRemove: () => void
}

/** Keeps a filter in sight that was set in the menu. */
export function FilterPill({ label, onRemove }: FilterPillProps) {
  return (
    <span className="inbox-filter-pill" title={label}>
      <span className="inbox-filter-pill__label">{label}</span>
      <button type="button" aria-label={`Remove filter: ${label}`} onClick={onRemove}>
        ×
      </button>
    </span>
  )
}

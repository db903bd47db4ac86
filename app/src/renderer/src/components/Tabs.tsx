import './Tabs.css'

export interface Tab<Id extends string = string> {
  readonly id: Id
  readonly label: string
  readonly count?: number
}

export interface TabsProps<Id extends string> {
  readonly tabs: readonly Tab<Id>[]
  /** None is pressed while the view doesn't know yet which one the user left it on. */
  readonly active: Id | undefined
  /** Also for the tab that is already pressed. */
  readonly onSelect: (id: Id) => void
  /** At the right end of the row. */
  readonly note?: string
}

/** The filters of a view. Each is a stop for Tab of its own: they are switches, no tab list. */
export function Tabs<Id extends string>({ tabs, active, onSelect, note }: TabsProps<Id>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="ui-tabs" role="group" aria-label="View filters">
      {tabs.map(({ id, label, count }) => (
        <button key={id} type="button" className="ui-tab" aria-pressed={id === active} onClick={() => onSelect(id)}>
          {label} {count !== undefined && <span className="ui-tab__count">{count.toLocaleString()}</span>}
        </button>
      ))}
      {note && <p className="ui-tabs__note">{note}</p>}
    </div>
  )
}

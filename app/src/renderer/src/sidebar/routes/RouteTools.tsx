import type { RouteList } from '#shared/views/preferences.ts'
import './RouteTools.css'

export interface RouteToolsProps {
  readonly list: RouteList
  readonly sizes: Readonly<Record<RouteList, number>>
  readonly onShowList: (list: RouteList) => void
  readonly query: string
  readonly onSearch: (query: string) => void
}

const LISTS: readonly (readonly [RouteList, string])[] = [
  ['branches', 'Branches'],
  ['vendors', 'Vendors'],
]

/** The switch between the two lists, while both have something to show, and the search in the one on screen. */
export function RouteTools({ list, sizes, onShowList, query, onSearch }: RouteToolsProps) {
  const what = list === 'vendors' ? 'Find a vendor' : 'Find a branch'
  return (
    <div className="app-sidebar__route-tools">
      {sizes.branches > 0 && sizes.vendors > 0 && (
        // biome-ignore lint/a11y/useSemanticElements: it isn't part of a form
        <div className="app-sidebar__route-switch" role="group" aria-label="Route list">
          {LISTS.map(([id, label]) => (
            <button key={id} type="button" aria-pressed={id === list} onClick={() => onShowList(id)}>
              {label} <span>{sizes[id].toLocaleString()}</span>
            </button>
          ))}
        </div>
      )}
      <input
        type="search"
        className="app-sidebar__find"
        placeholder={what}
        aria-label={what}
        value={query}
        onChange={(event) => onSearch(event.target.value)}
        onKeyDown={(event) => {
          if (!event.ctrlKey && !event.metaKey) event.stopPropagation() // no view takes what is typed here for a command
        }}
      />
    </div>
  )
}

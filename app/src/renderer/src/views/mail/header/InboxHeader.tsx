import type { Ref } from 'react'
import { FilterLine, type FilterLineProps } from './FilterLine.tsx'
import './InboxHeader.css'

export interface InboxHeaderProps extends FilterLineProps {
  readonly title: string
  /** The count beside the title. */
  readonly meta: string
  /** Back from the list to the folders, where a window is too narrow for both. */
  readonly onMobileFolders: () => void
  /** The user has hidden the folder rail. */
  readonly railHidden: boolean
  readonly onShowRail: () => void
  /** For the owner, who moves the focus there once the rail is hidden. */
  readonly showRailRef: Ref<HTMLButtonElement>
  readonly search: string
  /** With each edit. */
  readonly onSearch: (search: string) => void
  readonly searchRef: Ref<HTMLInputElement>
  /** False for the drafts, which no filter applies to. */
  readonly filtersShown: boolean
}

/** What the list shows, and all that narrows and orders it. */
export function InboxHeader(props: InboxHeaderProps) {
  return (
    <header className="inbox-header">
      <div className="inbox-header__line">
        <button type="button" className="inbox-header__folders" data-narrow="true" onClick={props.onMobileFolders}>
          ‹ Folders
        </button>
        {props.railHidden && (
          <button
            ref={props.showRailRef}
            type="button"
            className="inbox-header__folders"
            aria-label="Show folders"
            onClick={props.onShowRail}
          >
            Folders
          </button>
        )}
        <h1 className="inbox-header__title">{props.title}</h1>
        <span className="inbox-header__meta">{props.meta}</span>
        <input
          ref={props.searchRef}
          type="search"
          className="inbox-header__search"
          aria-label="Search mail"
          placeholder="Search mail"
          value={props.search}
          onChange={(event) => props.onSearch(event.target.value)}
        />
      </div>
      {props.filtersShown && <FilterLine {...props} />}
    </header>
  )
}

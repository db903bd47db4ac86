/*
 * Lists the fixed places first and then the mailbox's own locations, each as a `FolderButton`. It
 * keeps no state: choosing, dropping, creating and hiding are all passed up through the props. Two
 * helpers build the props of the rows: `row` for opening and marking the current one, `target` for
 * dropping. Only Inbox and the mailbox's own locations are ever drop targets.
 */
import { type Ref, useMemo } from 'react'
import type { MailLocationView } from '#shared/views/mailbox.ts'
import { SidebarIcon } from '../../../components/icons/SidebarIcon.tsx'
import type { LocationNoun } from '../locations/location-names.ts'
import { FolderButton } from './FolderButton.tsx'
import {
  ALL_MAIL,
  ARCHIVE,
  DRAFTS,
  locationDepth,
  locationName,
  locationPath,
  locationWithRole,
  ownLocations,
} from './locations.ts'
import './LocationRail.css'

export interface LocationRailProps {
  readonly locations: readonly MailLocationView[]
  /**
   * Compared with the id of each row, so it may also be one of the fixed ids, such as `DRAFTS` or
   * `ALL_MAIL`.
   */
  readonly current: string
  readonly noun: LocationNoun
  readonly onChoose: (locationId: string) => void
  /** What conversations are dragged out of. Undefined while they can't be moved. */
  readonly source: string | undefined
  /**
   * Gets the location dropped on first, then the conversations; the caller already knows the
   * source.
   */
  readonly onDropThreads: (locationId: string, threadIds: readonly string[]) => void
  /** Whether a new one can be made now; undefined for a mailbox that takes none. */
  readonly canCreate: boolean | undefined
  readonly onCreate: () => void
  readonly onHide: () => void
  readonly hideRef: Ref<HTMLButtonElement>
}

/** The mailbox's folders or labels, after the places that every mailbox has. */
export function LocationRail(props: LocationRailProps) {
  const { locations, current, noun, source, onChoose } = props
  // Path and depth are worked out from the whole list of locations, so they are kept until that
  // list is another array. Choosing a folder or dragging doesn't compute them again.
  const own = useMemo(
    () =>
      ownLocations(locations).map((location) => ({
        location,
        path: locationPath(location, locations),
        depth: locationDepth(location, locations),
      })),
    [locations],
  )
  // May be missing, for instance while the list is empty. The Inbox row is drawn even so and then
  // opens `ALL_MAIL`.
  const inbox = locationWithRole(locations, 'inbox')
  // Sent has no fallback and is left out if no location has the role, whereas Archive falls back
  // to the fixed `ARCHIVE` id.
  const sent = locationWithRole(locations, 'sentitems')
  // Inbox doesn't use this. With its fallback id, it and All mail would both be marked as current.
  const row = (id: string) => ({ isCurrent: id === current, onOpen: () => onChoose(id) })
  const target = (location: MailLocationView) => {
    // Dragging out of “a”, the row of “a” itself takes nothing, and “b” takes the drop only if its
    // `canMoveTo` is true.
    const takes = source !== undefined && source !== location.id && location.canMoveTo
    // The empty object leaves the prop out altogether, which is how `FolderButton` knows to
    // refuse.
    return takes ? { onDropThreads: (ids: readonly string[]) => props.onDropThreads(location.id, ids) } : {}
  }
  return (
    <nav className="location-rail" aria-label="Mailbox locations">
      <header className="location-rail__head">
        <h2>Mailbox</h2>
        {props.canCreate !== undefined && (
          <button
            type="button"
            className="location-rail__button"
            aria-label={`New ${noun}`}
            title={`New ${noun}`}
            disabled={!props.canCreate}
            onClick={props.onCreate}
          >
            <SidebarIcon name="plus" size={14} />
          </button>
        )}
        <button
          ref={props.hideRef}
          type="button"
          className="location-rail__button location-rail__hide"
          aria-label="Hide folders"
          onClick={props.onHide}
        >
          Hide
        </button>
      </header>
      <div className="location-rail__rows">
        <FolderButton
          name="Inbox"
          icon="mail"
          isCurrent={current === inbox?.id}
          onOpen={() => onChoose(inbox?.id ?? ALL_MAIL)}
          {...(inbox && target(inbox))}
        />
        <FolderButton name="Drafts" icon="drafts" {...row(DRAFTS)} />
        {sent && <FolderButton name="Sent" icon="sent" {...row(sent.id)} />}
        <FolderButton name="Archive" icon="archive" {...row(locationWithRole(locations, 'archive')?.id ?? ARCHIVE)} />
        <FolderButton name="All mail" icon="allmail" {...row(ALL_MAIL)} />
        {own.length > 0 && <hr className="location-rail__rule" />}
        {own.map(({ location, path, depth }) => (
          <FolderButton
            key={location.id}
            name={locationName(location)}
            path={path}
            icon="folder"
            depth={depth}
            {...row(location.id)}
            {...target(location)}
          />
        ))}
      </div>
    </nav>
  )
}

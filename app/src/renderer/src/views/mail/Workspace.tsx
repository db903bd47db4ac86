/*
 * Lays out the mail view and holds what its panes share. `useInbox` supplies the state and the
 * `update` through which search requests and draft changes alter it, and `pane` decides whether
 * the reader is mounted and who gets the change notes. The list pane stays mounted while the
 * reader is open, so its element can still be asked for the row that the reader leads home to.
 */
import { useRef, useState } from 'react'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useViewPrefs } from '../../window/use-view-prefs.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import { ChangeNotes } from './pane/ChangeNotes.tsx'
import { ListPane } from './pane/ListPane.tsx'
import { RailPane } from './rail/RailPane.tsx'
import { useRailToggle } from './rail/use-rail-toggle.ts'
import { ReaderPane } from './reader/ReaderPane.tsx'
import { draftsChanged } from './state/draft-transitions.ts'
import { type InboxOptions, useInbox } from './state/use-inbox.ts'
import { type SearchRequests, useSearchRequests } from './state/use-search-requests.ts'
import { usePaneFocus } from './use-pane-focus.ts'
import './Workspace.css'

export interface WorkspaceProps extends InboxOptions, SearchRequests {
  readonly onAskVesk?: (threadId: string, subject: string) => void
}

/** The folder rail, and beside it the list or the reader. */
export function Workspace(props: WorkspaceProps) {
  const viewPrefs = useViewPrefs()
  const inbox = useInbox(props, viewPrefs)
  const { list, opened, pane } = inbox.state
  const workspace = useRef<HTMLDivElement>(null)
  const listRef = useRef<HTMLDivElement>(null)
  const readerRef = useRef<HTMLElement>(null)
  const searchRef = useSearchRequests(props, pane, inbox.update)
  const toggle = useRailToggle(viewPrefs, readerRef)
  // Without a mounted list, the search field is the fallback.
  usePaneFocus(pane, (shown) =>
    shown === 'folders'
      ? workspace.current?.querySelector<HTMLElement>('.folder-button[aria-current]')
      : (listRef.current ?? searchRef.current),
  )
  const clicks = useDoubleClicks()
  // One map for as long as the workspace is mounted, so it outlives each reader it is handed to.
  // Writing to it causes no render.
  const [places] = useState(() => new Map<string, number>())

  const tellDraftsChanged = () => {
    inbox.update(draftsChanged)
    sendWindowEvent('tolvane:refresh') // not `onRefresh`: this comes with every pause in typing, and the event joins them
  }
  // `home` is a function because the refs are filled after rendering; it reads them when it is
  // called. The notes go to the reader while that is the pane, otherwise to the list.
  const notes = <ChangeNotes inbox={inbox} home={() => readerRef.current ?? listRef.current} />
  return (
    <div
      ref={workspace}
      className="mail-workspace"
      data-pane={pane}
      data-rail-hidden={toggle.isHidden}
      data-unsure={!props.connection && !list?.rows.length}
      {...clicks}
    >
      <RailPane inbox={inbox} provider={props.connection?.provider} toggle={toggle} />
      <ListPane
        inbox={inbox}
        listRef={listRef}
        searchRef={searchRef}
        railToggle={toggle}
        notes={pane !== 'reader' && notes}
        onDraftsChanged={tellDraftsChanged}
      />
      {pane === 'reader' && opened && (
        <ReaderPane
          inbox={inbox}
          opened={opened}
          places={places}
          scrollRef={readerRef}
          home={() => rowOf(opened.threadId, listRef.current) ?? listRef.current}
          notes={notes}
          onDraftsChanged={tellDraftsChanged}
          onAskVesk={props.onAskVesk}
        />
      )}
    </div>
  )
}

/** The list builds only the rows that show, so the conversation may have none. */
function rowOf(threadId: string, list: HTMLElement | null): HTMLElement | undefined {
  // The ids are compared in code and not put into the selector, where quotes or brackets would
  // need escaping. No list gives undefined, as does a missing row.
  const rows = list?.querySelectorAll<HTMLElement>('[data-thread-id]') ?? []
  return [...rows].find((row) => row.dataset.threadId === threadId)
}

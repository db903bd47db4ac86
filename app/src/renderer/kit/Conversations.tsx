/*
 * One conversation pane is repeated with different rows and props to show a full page, a
 * selection, no match, loading and a failure. Above them a drop target lists the thread ids that a
 * drag from the panes carries, and below them a button opens the dialog for a new folder. Each
 * pane keeps its own search and selection.
 */
import { useState } from 'react'
import { Button } from '../src/components/Button.tsx'
import { ErrorNote } from '../src/components/notes/ErrorNote.tsx'
import type { InboxFilters } from '../src/views/mail/header/filters.ts'
import { droppedIds } from '../src/views/mail/list/thread-drag.ts'
import { NewLocationDialog } from '../src/views/mail/locations/NewLocationDialog.tsx'
import { ConversationPane } from './ConversationPane.tsx'
import { madeUpConversations } from './made-up-conversations.ts'
import { Specimen } from './Specimen.tsx'
import './Conversations.css'

/**
 * Built once and shared by the panes. 'Selecting' starts with slice(1, 4), which is the second to
 * the fourth row, checked.
 */
const PAGE = madeUpConversations(200)
const FILTERED: InboxFilters = { read: 'unread', attachments: 'with', tracked: 'untracked', route: 'branch:Kelby' }

/** The list side of the mail screen. */
export function Conversations() {
  const [isNaming, setIsNaming] = useState(false)
  const [dropped, setDropped] = useState<readonly string[]>([])
  return (
    <>
      <Specimen name="Drag and drop">
        {/* biome-ignore lint/a11y/noStaticElementInteractions: a place for the pointer alone */}
        <div
          className="kit-drop"
          onDragOver={(event) => event.preventDefault()}
          onDrop={(event) => {
            // The browser's own handling of the drop is stopped here. The preventDefault in
            // onDragOver is needed as well: without it the element does not accept drops and
            // onDrop would not run.
            event.preventDefault()
            setDropped(droppedIds(event.dataTransfer))
          }}
        >
          Dropped here: {dropped.join(', ') || 'nothing yet'}
        </div>
      </Specimen>
      <ConversationPane name="A page of 200" rows={PAGE} height={640} />
      <ConversationPane name="Selecting" rows={PAGE} checked={PAGE.slice(1, 4)} railHidden filters={FILTERED} />
      <ConversationPane name="Nothing matches" rows={[]} />
      <ConversationPane name="Loading" rows={[]} isLoaded={false} />
      <ConversationPane name="Failed" rows={PAGE.slice(0, 40)}>
        <ErrorNote>
          Could not refresh this mailbox view. The local store is not open. <Button>Retry</Button>
        </ErrorNote>
      </ConversationPane>
      <Specimen name="New folder or label">
        <Button onClick={() => setIsNaming(true)}>New folder</Button>
        {isNaming && (
          <NewLocationDialog
            model="folders"
            providerName="Outlook"
            existingNames={['Inbox', 'Vendors']}
            onClose={() => setIsNaming(false)}
            onCreated={() => setIsNaming(false)}
          />
        )}
      </Specimen>
    </>
  )
}

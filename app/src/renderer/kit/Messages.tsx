/*
 * Headings, notes, empty states, cards and a failing view are set out with sample texts, from the
 * barest form to the one with each optional part filled in. Nearly all of it is static: the
 * buttons have no handlers, and only the undo bar changes when it is used. The last specimen fails
 * on purpose while rendering, to show what the boundary puts in its place.
 */
import { useState } from 'react'
import { Button } from '../src/components/Button.tsx'
import { Card } from '../src/components/Card.tsx'
import { EmptyState } from '../src/components/EmptyState.tsx'
import { ErrorNote } from '../src/components/notes/ErrorNote.tsx'
import { Notice } from '../src/components/notes/Notice.tsx'
import { UndoBar } from '../src/components/notes/UndoBar.tsx'
import { SectionLabel } from '../src/components/SectionLabel.tsx'
import { ViewBoundary } from '../src/components/ViewBoundary.tsx'
import { ViewHeader } from '../src/components/ViewHeader.tsx'
import { Specimen } from './Specimen.tsx'

/**
 * Long enough to test how the undo bar deals with text that may not fit on one line, with
 * quotation marks and umlauts in it.
 */
const LONG =
  'Closed “Re: Fwd: Lieferung verschoben, bitte um kurze Bestätigung bis Donnerstag, danke” and 14 more threads'

export function Messages() {
  // Goes to true on the first undo and is not set back, so the busy look stays for as long as the
  // page is mounted. Leaving the page and coming back starts over.
  const [isUndoing, setIsUndoing] = useState(false)
  return (
    <>
      <Specimen name="Heading" stacked>
        <ViewHeader title="Tasks" />
        <ViewHeader
          title="Today"
          meta="Showing 150 of 1,320 · what expires first"
          actions={<Button>Write replies</Button>}
        />
        <ViewHeader
          title="Memory"
          meta="What the agents have learned from you"
          metaMore="Each line was taken from a correction of yours. Remove one, and the agents go back to what they did before."
          actions={
            <>
              <Button>Import</Button>
              <Button tone="primary">New rule</Button>
            </>
          }
        />
      </Specimen>
      <Specimen name="Notes" stacked>
        <ErrorNote>That was a different Google account. Nothing changed.</ErrorNote>
        <ErrorNote>
          Could not refresh this queue: the store is busy. <Button>Retry</Button>
        </ErrorNote>
        <Notice>14 threads were reviewed, 3 need you.</Notice>
        <Notice action={<Button>Show them</Button>}>Two drafts are on threads that this queue does not show.</Notice>
        <UndoBar what={LONG} busy={isUndoing} onUndo={() => setIsUndoing(true)} />
      </Specimen>
      <Specimen name="Nothing there" stacked>
        <div style={{ display: 'grid', gap: 16 }}>
          <EmptyState title="Triage is clear" />
          <EmptyState
            title="Waiting for the first mail sync"
            detail="Your mailbox is connected. Triage will fill in after its first messages arrive."
          />
          <EmptyState
            title="New mail is ready to review"
            detail="12 new threads have not been classified yet."
            action={<Button tone="primary">Review 12 new threads</Button>}
          />
        </div>
      </Specimen>
      <Specimen name="Card" stacked>
        <Card style={{ display: 'grid', gap: 10 }}>
          <SectionLabel>model routes</SectionLabel>
          <p>A card on the background, with another one inside.</p>
          <Card style={{ background: 'var(--surface-raised)' }}>It passes its own surface.</Card>
        </Card>
      </Specimen>
      <Specimen name="A broken view" stacked>
        <ViewBoundary resetKey="broken">
          <Broken />
        </ViewBoundary>
      </Specimen>
    </>
  )
}

/**
 * The error must come from a component of its own below the boundary. React hands an error to a
 * boundary only from its descendants, so the same throw in Messages itself would pass this one by
 * and take the whole page down with it. Since it never returns, its type is never, which still
 * counts as a valid component.
 */
function Broken(): never {
  throw new Error('Broken message shape')
}

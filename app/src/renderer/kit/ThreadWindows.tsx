/*
 * Shows thread windows opened in two ways, from a list of rows and from a button that adds a
 * reason, and then the states of an agent at work. The rows come from the same map that the fake
 * bridge answers from, so an opened row finds its messages there. Two drafts are registered while
 * the module loads, before anything is rendered.
 */
import { useState } from 'react'
import { DraftingStatus } from '../src/agents/DraftingStatus.tsx'
import { Button } from '../src/components/Button.tsx'
import { Dialog } from '../src/components/dialog/Dialog.tsx'
import { dialogInput, Field } from '../src/components/dialog/Field.tsx'
import { formatWhen } from '../src/components/format-when.ts'
import { openable } from '../src/thread-window/openable.ts'
import { ThreadModal } from '../src/thread-window/ThreadModal.tsx'
import { useThreadModal } from '../src/thread-window/use-thread-modal.tsx'
import { bySubject } from './bridge.ts'
import { madeUpDraft } from './made-up-drafts.ts'
import { Specimen } from './Specimen.tsx'
import './ThreadWindows.css'

/**
 * Built once at load. The last message of a thread counts as the newest and supplies the name and
 * the time; the address steps in only when the name is null or undefined. The subject serves as
 * the thread id because the bridge looks messages up by it.
 */
const ROWS = [...bySubject].map(([subject, messages]) => {
  const newest = messages.at(-1)
  return {
    threadId: subject,
    subject,
    meta: `${newest?.fromName ?? newest?.fromAddress} · ${formatWhen(newest?.receivedAt ?? '')}`,
  }
})
/** It has an agent's draft, and one that didn't go out. */
const ANSWERED = 'Re: Racks for hall 2'

// Both drafts hang on the same thread id but differ in mode, one a reply and one a forward. The id
// has to equal a subject in the map, or the window would have drafts without messages.
madeUpDraft({ mode: 'reply', threadId: ANSWERED }, { origin: 'drafter', bodyText: 'The 23rd works for us.' })
madeUpDraft({ mode: 'forward', threadId: ANSWERED }, { lastError: 'There is no connection. Nothing was sent.' })

/** A conversation over whatever lists it. */
export function ThreadWindows() {
  const { open, modal } = useThreadModal()
  // Separate from the hook's own state: this window is mounted only while the flag is set, and
  // closing it clears the flag.
  const [isExplained, setIsExplained] = useState(false)
  return (
    <>
      <Specimen name="Rows that open" stacked>
        <div className="kit-threads">
          {ROWS.map((row) => (
            <div key={row.threadId} className="kit-threads__row" {...openable(() => open(row))}>
              <strong>{row.subject}</strong>
              <span>{row.meta}</span>
              <Button>Its own button</Button>
            </div>
          ))}
        </div>
        {modal}
      </Specimen>
      <Specimen name="With a reason">
        <Button onClick={() => setIsExplained(true)}>Open with its reason</Button>
        {isExplained && (
          <ThreadModal
            threadId={ANSWERED}
            subject={ANSWERED}
            meta="Tomás Riedl · 7 messages"
            detail={<Reason />}
            onClose={() => setIsExplained(false)}
          />
        )}
      </Specimen>
      <Specimen name="An agent at work" stacked>
        <div className="kit-threads__states">
          <Working />
          <DraftingStatus state="success" />
          <DraftingStatus state="neutral" agent="tasker" />
          <DraftingStatus state="error" />
          <DraftingStatus state="success" compact message="Draft ready — review it against the newest message." />
        </div>
      </Specimen>
    </>
  )
}

/** It opens a layer of its own over the window. */
function Reason() {
  const [isCorrecting, setIsCorrecting] = useState(false)
  return (
    <>
      <p>They need a date for the racks by Thursday, and yours is the only answer that is missing.</p>
      <Button onClick={() => setIsCorrecting(true)}>That’s wrong</Button>
      {isCorrecting && (
        <Dialog title="What is wrong?" onClose={() => setIsCorrecting(false)}>
          <Field label="Note">
            <input className={dialogInput} />
          </Field>
        </Dialog>
      )}
    </>
  )
}

function Working() {
  // Date.now is passed uncalled, so React runs it once, on the first render. Later renders keep
  // that start, and both lines count from the same moment.
  const [startedAt] = useState(Date.now)
  return (
    <>
      <DraftingStatus state="working" startedAt={startedAt} />
      <DraftingStatus state="working" startedAt={startedAt} compact agent="tasker" />
    </>
  )
}

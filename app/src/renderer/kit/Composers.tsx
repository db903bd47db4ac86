/*
 * When the module loads, each entry of a table of states is turned into a made-up draft, and only
 * the draft's id is kept. Rendering hands these ids to real composers, one specimen each, and adds
 * one more with an id that does not come from the table. A small wrapper around each composer lets
 * it be closed and opened again.
 */
import { useState } from 'react'
import type { ComposeAttachmentView, ComposeDraftView, ComposeModeView } from '#shared/views/compose.ts'
import { Composer } from '../src/compose/Composer.tsx'
import { madeUpDraft } from './made-up-drafts.ts'
import { Specimen } from './Specimen.tsx'
import './bridge.ts'

const LETTER = `Hi Tomás,

the 23rd works for us, and the floor in hall 2 carries four levels. Two things before you order:

– The door is 2.10 m wide. Would the longest shelf fit through it on the lift?
– Who signs for the delivery if it comes before eight?

Thank you for the quick answer.`

const FILES: readonly ComposeAttachmentView[] = [
  {
    id: 'f1',
    source: 'local',
    filename: 'hall-2-plan.pdf',
    mimeType: 'application/pdf',
    sizeBytes: 184_320,
    ready: true,
  },
  {
    id: 'f2',
    source: 'forwarded',
    filename: 'Minutes of the meeting about the racks in hall 2, with all the comments.docx',
    mimeType: null,
    sizeBytes: 2_411_724,
    ready: true,
  },
]

/**
 * Specimen name, mode of the draft, and the fields that differ from an ordinary made-up draft. The
 * names in cc become the local part by lower case and a dot for the first space: 'Mo Osei' gives
 * mo.osei. The countdown's sendNotBefore is worked out once, when the module loads, so its 30
 * seconds run from then and not from the moment the page is opened.
 */
const STATES: readonly (readonly [string, ComposeModeView, Partial<ComposeDraftView>])[] = [
  ['New', 'new', { subject: '' }],
  ['Reply', 'reply', { bodyText: LETTER }],
  [
    'Reply to all, by an agent',
    'reply_all',
    {
      origin: 'drafter',
      bodyText: LETTER,
      cc: ['Ana Lindqvist', 'Mo Osei', 'Layla Haddad', 'Jonas Weber', 'Keiko Sato'].map((name) => ({
        name,
        address: `${name.toLowerCase().replace(' ', '.')}@kestrel.example`,
      })),
    },
  ],
  ['With files', 'forward', { bodyText: 'For your records.', attachments: FILES }],
  [
    'Refused',
    'reply',
    {
      bodyText: LETTER,
      lastError: 'There is no connection to the mailbox, so nothing was sent. Try again once you are online.',
    },
  ],
  ['Nobody knows whether it went', 'reply', { bodyText: LETTER, state: 'send_unknown', attachments: FILES }],
  [
    'Counting down',
    'reply',
    {
      bodyText: LETTER,
      state: 'queued',
      attachments: FILES,
      sendNotBefore: new Date(Date.now() + 30_000).toISOString(),
    },
  ],
  ['Going out', 'reply', { bodyText: LETTER, state: 'sending' }],
  ['Sent', 'reply', { state: 'sent', sentAt: '2026-03-02T08:42:00.000Z' }],
]

/**
 * Made outside the component, so a new render finds the same ids instead of making more drafts.
 */
const DRAFTS = STATES.map(([name, mode, more]) => ({ name, id: madeUpDraft({ mode }, more).id }))

/** A draft in each of its states. All of them work; what is sent goes nowhere. */
export function Composers() {
  return (
    <>
      {DRAFTS.map(({ name, id }) => (
        <Specimen key={id} name={name} stacked>
          <Closable draftId={id} />
        </Specimen>
      ))}
      <Specimen name="Gone" stacked>
        <Closable draftId="gone" />
      </Specimen>
    </>
  )
}

/**
 * Closing unmounts the composer. Opening mounts a new one on the same draftId, so what the
 * composer held only in its own state is gone by then.
 */
function Closable({ draftId }: { readonly draftId: string }) {
  const [isOpen, setIsOpen] = useState(true)
  if (isOpen) return <Composer draftId={draftId} onClose={() => setIsOpen(false)} />
  return (
    <button type="button" onClick={() => setIsOpen(true)}>
      Open it again
    </button>
  )
}

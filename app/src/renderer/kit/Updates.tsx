/*
 * Shows each state of a software update twice, as the narrow notice of the sidebar and as the full
 * settings part, without any update taking place. The states are fixed records, built by spreading
 * a few shared pieces, and the handlers do nothing. Only the announcements at the top change: one
 * button opens the release notes, the other moves a download from 99 percent to ready.
 */
import { useState } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { Button } from '../src/components/Button.tsx'
import { UpdateNotice } from '../src/frame/updates/UpdateNotice.tsx'
import { UpdateReadyToast } from '../src/frame/updates/UpdateReadyToast.tsx'
import { WhatsNewDialog } from '../src/frame/updates/WhatsNewDialog.tsx'
import { SoftwareUpdate } from '../src/views/connections/updates/SoftwareUpdate.tsx'
import { releaseNotesFor } from '../src/window/updates/release-notes.ts'
import { Specimen } from './Specimen.tsx'

/**
 * The notes hold a blank line and a tag on purpose-made text, which makes visible how paragraphs
 * and markup are treated.
 */
const NEW = {
  version: '0.3.0',
  release: {
    title: 'Calmer mornings',
    notes: 'The brief is shorter.\n\nMail that only informs you is <b>read</b> later.',
  },
}
/**
 * The numbers agree with each other: 57.6 million bytes are left, which at 2 million a second
 * takes 28.8 seconds, rounded up to 29.
 */
const MEASURED = { transferred: 42_400_000, total: 100_000_000, bytesPerSecond: 2_000_000, secondsRemaining: 29 }
/**
 * The const assertion keeps the phase a literal; as a plain string it wouldn't fit UpdateState
 * once spread.
 */
const COMING = { phase: 'downloading', ...NEW } as const

/**
 * The keys are headings and React keys, and their order is the order on the page. "Failed" is also
 * compared by name below, so renaming it there alone would drop the notice's error text.
 */
const STATES: Record<string, UpdateState> = {
  Idle: { phase: 'idle' },
  Checking: { phase: 'checking' },
  'Up to date': { phase: 'current' },
  Available: { phase: 'available', ...NEW },
  Preparing: { ...COMING, percent: 0 },
  Downloading: { ...COMING, percent: 42.4, ...MEASURED },
  'Standing still': { ...COMING, percent: 42.4, transferred: 42_400_000, total: 100_000_000, stalled: true },
  Cancelling: { ...COMING, percent: 42.4, ...MEASURED, cancelling: true },
  Finishing: { ...COMING, percent: 100, ...MEASURED },
  Ready: { phase: 'ready', ...NEW },
  'Not installed': { phase: 'ready', ...NEW, installError: 'The installer was closed.' },
  Failed: { phase: 'error', message: 'The update server can’t be reached.' },
  'Without a feed': { phase: 'unsupported' },
}

export function Updates() {
  const none = () => {}
  const events = { onCheck: none, onDownload: none, onCancel: none, onInstall: none }
  return (
    <>
      <Specimen name="What’s new, and the end of a download">
        <Announcements />
      </Specimen>
      {Object.entries(STATES).map(([name, update]) => (
        <Specimen key={name} name={name} stacked>
          <div style={{ display: 'grid', width: 'var(--sidebar-width)' }}>
            <UpdateNotice update={update} error={name === 'Failed' ? 'No answer.' : ''} onViewDetails={none} />
          </div>
          <SoftwareUpdate
            {...events}
            update={update}
            installedVersion="0.2.9"
            error=""
            installing={false}
            preparingRestart={false}
          />
        </Specimen>
      ))}
    </>
  )
}

function Announcements() {
  const [isOpen, setOpen] = useState(false)
  // Starts just short of the end, so the toast is first given a running download and gets the
  // ready state only on the press.
  const [update, setUpdate] = useState<UpdateState>({ ...COMING, percent: 99 })
  // Can come back empty, which is why the dialog needs both the open flag and the notes.
  const notes = releaseNotesFor('0.2.9')
  const info = {
    version: '0.2.9',
    platform: 'linux',
    runtimeVersion: '24.24.0',
    revision: null,
    builtAt: null,
  } as const
  return (
    <>
      <Button onClick={() => setOpen(true)}>What’s new</Button>
      <Button onClick={() => setUpdate({ phase: 'ready', ...NEW })}>Finish a download</Button>
      <UpdateReadyToast update={update} detailsOpen={false} onView={() => {}} />
      {isOpen && notes && (
        <WhatsNewDialog info={{ ...info, channel: 'public' }} notes={notes} onClose={() => setOpen(false)} />
      )}
    </>
  )
}

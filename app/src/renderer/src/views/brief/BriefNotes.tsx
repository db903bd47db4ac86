import type { DailyBrief } from '#shared/views/brief.ts'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { plural } from '../../components/plural.ts'
import type { Navigate } from '../../window/view-ids.ts'
import type { BriefBuild } from './use-brief-build.ts'
import './BriefNotes.css'

export interface BriefNotesProps {
  readonly brief: DailyBrief | null
  readonly building: BriefBuild
  readonly onNavigate: Navigate<'triage' | 'settings'>
}

/** How the writing goes, why it failed and how to go on, and how old the summary is. */
export function BriefNotes({ brief, building, onNavigate }: BriefNotesProps) {
  const { running, issue, check } = building
  const newer = brief?.newerMessages ?? 0
  const isWriting = running === 'build'
  return (
    <>
      {issue && (
        <ErrorNote>
          {issue.message}
          <span className="brief-issue__actions">
            {issue.kind === 'empty' ? (
              <Button onClick={() => onNavigate('triage')}>Open Triage</Button>
            ) : (
              <ProviderActions building={building} onNavigate={onNavigate} />
            )}
          </span>
        </ErrorNote>
      )}
      {check && (
        <p className="brief-check" data-ok={check.ok} role="status">
          {check.message}{' '}
          {check.ok
            ? 'This checks synthetic data; retry the brief to verify the real request.'
            : 'Open Connections to review the route.'}
        </p>
      )}
      {brief && isWriting && (
        <p className="brief-writing" role="status">
          <WritingMark />
          Writing your updated brief…
          <span className="brief-writing__more">Your previous brief stays here while we work.</span>
        </p>
      )}
      {newer > 0 && !isWriting && (
        <p className="brief-freshness">
          <strong>{plural(newer, 'new message')} since this summary.</strong> Refresh the summary to bring it up to
          date. Counts and cards below use current mailbox data.
        </p>
      )}
    </>
  )
}

function ProviderActions({ building, onNavigate }: Pick<BriefNotesProps, 'building' | 'onNavigate'>) {
  const { running, build, checkProvider } = building
  const common = { disabled: running !== null, focusableWhenDisabled: true }
  return (
    <>
      <Button {...common} onClick={build}>
        Retry building brief
      </Button>
      <Button {...common} onClick={checkProvider}>
        {running === 'check' ? 'Checking…' : 'Check brief provider'}
      </Button>
      <Button onClick={() => onNavigate('settings')}>Open Connections</Button>
    </>
  )
}

function WritingMark() {
  return (
    <span className="brief-writing__mark" aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
  )
}

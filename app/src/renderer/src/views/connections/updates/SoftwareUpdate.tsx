import { useLayoutEffect, useRef } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { Button } from '../../../components/Button.tsx'
import { firstClick } from '../../../components/first-click.ts'
import { ReleasePreview } from './ReleasePreview.tsx'
import { UpdateHead } from './UpdateHead.tsx'
import { UpdateJourney } from './UpdateJourney.tsx'
import { mayCheckForUpdate, type UpdateRequest, type UpdateStanding, updateStanding } from './update-standing.ts'
import './SoftwareUpdate.css'

export interface UpdateEvents {
  readonly onCheck: () => void
  readonly onDownload: () => void
  readonly onCancel: () => void
  readonly onInstall: () => void
}

export interface SoftwareUpdateProps extends UpdateRequest, UpdateEvents {
  readonly update: UpdateState
  readonly installedVersion: string | undefined
}

/** Says how this version stands, and offers the one thing that can be done next. Nothing happens before it is pressed. */
export function SoftwareUpdate({
  update,
  installedVersion,
  error,
  installing,
  preparingRestart,
  ...events
}: SoftwareUpdateProps) {
  const standing = updateStanding(update, { error, installing, preparingRestart })
  const { version, hasFailed, isStalled } = standing
  const isComplete = !hasFailed && (update.phase === 'ready' || update.phase === 'current')
  const tone = hasFailed ? 'error' : isComplete ? 'complete' : isStalled ? 'waiting' : 'plain'
  const problem = standing.error || (update.phase === 'error' && update.message)
  return (
    <div className={`software-update software-update--${tone}`}>
      <UpdateHead standing={standing} isComplete={isComplete} />
      {version && (
        <>
          <UpdateJourney standing={standing} version={version} />
          <ReleasePreview
            version={version}
            installedVersion={installedVersion}
            release={'release' in update ? update.release : undefined}
          />
        </>
      )}
      {problem && (
        <p className="software-update__problem" role="alert">
          {problem}
        </p>
      )}
      <UpdateButtons standing={standing} {...events} />
    </div>
  )
}

function UpdateButtons({
  standing,
  onCheck,
  onDownload,
  onCancel,
  onInstall,
}: UpdateEvents & { readonly standing: UpdateStanding }) {
  const { update, version, installing, preparingRestart, isCancelling } = standing
  const { phase } = update
  const isReady = phase === 'ready'
  const isComing = phase === 'downloading'
  const main = useRef<HTMLButtonElement>(null)
  const cancel = useRef<HTMLButtonElement>(null)
  const hadFocus = useRef(false)

  // The button goes with the download that it has cancelled. What begins it again stands beside it.
  useLayoutEffect(() => {
    if (update.phase !== 'available' || !update.cancelled || !hadFocus.current) return
    hadFocus.current = false
    if (document.activeElement === document.body) main.current?.focus()
  }, [update])

  return (
    <div className="software-update__actions">
      {version && (
        <Button
          ref={main}
          tone="primary"
          disabled={isComing || installing || preparingRestart}
          focusableWhenDisabled
          onClick={firstClick(isReady ? onInstall : onDownload)}
        >
          {mainLabel(standing)}
        </Button>
      )}
      {isComing && (
        <Button
          ref={cancel}
          disabled={isCancelling}
          focusableWhenDisabled
          onClick={() => {
            hadFocus.current = document.activeElement === cancel.current
            onCancel()
          }}
        >
          {isCancelling ? 'Cancelling…' : 'Cancel download'}
        </Button>
      )}
      {(mayCheckForUpdate(phase) || phase === 'checking') && (
        <Button disabled={phase === 'checking'} focusableWhenDisabled onClick={onCheck}>
          {phase === 'checking' ? 'Checking…' : 'Check for updates'}
        </Button>
      )}
      {isComing && <span className="software-update__hint">We’ll let you know when it’s ready.</span>}
      {isReady && (
        <span className="software-update__hint">
          Drafts are saved first. Queued or sending mail must finish, or be undone, before restart.
        </span>
      )}
    </div>
  )
}

function mainLabel({ update, version, installing, preparingRestart }: UpdateStanding): string {
  if (preparingRestart) return 'Saving drafts…'
  if (installing) return 'Restarting…'
  if (update.phase === 'ready') return 'Restart and install'
  return update.phase === 'downloading' ? 'Downloading…' : `Download ${version}`
}

/*
 * Draws the sidebar button for an update, or nothing when there is nothing to tell. The state is
 * first narrowed to the phases worth showing, then one decision, hasFailed, steers the words, the
 * tone and the icon together so that they can't contradict each other. The button only calls
 * onViewDetails. The reason of a failed action isn't visible here, but goes to screen readers
 * through the alert.
 */
import type { UpdateState } from '#shared/views/updates.ts'
import { SidebarIcon } from '../../components/icons/SidebarIcon.tsx'
import { ProgressRing } from '../../components/progress/ProgressRing.tsx'
import { TransferGlyph } from '../../components/progress/TransferGlyph.tsx'
import { isPreparingDownload, updatePercent } from '../../window/updates/download-figures.ts'
import './UpdateNotice.css'

export interface UpdateNoticeProps {
  readonly update: UpdateState | undefined
  /** Why the user's last action on it failed, or ''. */
  readonly error: string
  readonly onViewDetails: () => void
}

type Notable = Extract<UpdateState, { phase: 'available' | 'downloading' | 'ready' | 'error' }>

/** In the sidebar for as long as an update waits for the user, or comes. It only leads to where they can act. */
export function UpdateNotice({ update, error, onViewDetails }: UpdateNoticeProps) {
  // A failed phase alone stays hidden; it shows only when an action of the user has failed as
  // well.
  if (!isNotable(update) || (update.phase === 'error' && !error)) return null
  // An action's error wins over any phase: an update that is still available reads "Update failed"
  // while error is set. A ready update also counts as failed once it has an installError.
  const hasFailed =
    error !== '' || update.phase === 'error' || (update.phase === 'ready' && Boolean(update.installError))
  const { label, description } = hasFailed ? FAILED : wordsOf(update)
  const tone = hasFailed ? 'update-notice--error' : update.phase === 'ready' ? 'update-notice--ready' : ''
  return (
    <>
      <button
        type="button"
        className={`update-notice ${tone}`}
        data-review-update-notice="true"
        aria-label={`${description}. Open software updates`}
        aria-describedby={error ? 'update-notice-error' : undefined}
        title="Open software updates"
        onClick={onViewDetails}
      >
        <NoticeIcon update={update} hasFailed={hasFailed} />
        <span className="update-notice__label">{label}</span>
        <SidebarIcon name="chevron" size={12} />
      </button>
      {error && (
        <span id="update-notice-error" className="screen-reader-only" role="alert">
          {error}
        </span>
      )}
    </>
  )
}

/**
 * The type guard lets the code after it read version and percent without asking again. Its list
 * must match the phases of Notable, because the compiler doesn't compare the two.
 */
function isNotable(update: UpdateState | undefined): update is Notable {
  return update !== undefined && ['available', 'downloading', 'ready', 'error'].includes(update.phase)
}

const FAILED = { label: 'Update failed', description: 'Update failed' }

/**
 * The order of the checks decides. Once error, available and ready are dealt with, only a download
 * is left, and its percent can be read.
 */
function wordsOf(update: Notable): typeof FAILED {
  if (update.phase === 'error') return FAILED
  const name = `TolvaneMail ${update.version}`
  if (update.phase === 'available')
    return { label: `Update ${update.version}`, description: `${name} update available` }
  if (update.phase === 'ready') {
    return { label: `Update ${update.version} ready`, description: `${name} is ready to install` }
  }
  // Cut, not rounded, so "Finishing update…" doesn't appear before the download is full: 99.6
  // reads 99%.
  const percent = Math.floor(updatePercent(update.percent))
  // Cancelling comes before stalled, since both can be set and the user's own request is the newer
  // news. Both come before the percentage, so a stalled download at 0 reads "Update taking
  // longer".
  if (update.cancelling) return { label: 'Cancelling download…', description: 'Cancelling the update download' }
  if (update.stalled) {
    return { label: 'Update taking longer', description: `${name} update is taking longer than usual` }
  }
  if (isPreparingDownload(update)) return { label: 'Preparing update…', description: `Preparing ${name} download` }
  return {
    label: percent === 100 ? 'Finishing update…' : `Downloading · ${percent}%`,
    description: `Downloading ${name}, ${percent}% complete`,
  }
}

/**
 * A download that has failed gets the failure glyph in place of the ring, in line with its label.
 */
function NoticeIcon({ update, hasFailed }: { readonly update: Notable; readonly hasFailed: boolean }) {
  const isComing = update.phase === 'downloading' && !hasFailed
  return (
    <span className={`update-notice__icon ${isComing ? 'update-notice__icon--active' : ''}`} aria-hidden="true">
      {isComing ? <DownloadRing update={update} /> : <TransferGlyph shows={glyphOf(update, hasFailed)} size={16} />}
    </span>
  )
}

function glyphOf({ phase }: Notable, hasFailed: boolean) {
  if (hasFailed) return 'failed'
  return phase === 'ready' ? 'done' : 'download'
}

/**
 * At the start and at 100 there is no figure worth drawing, so the ring shows a fixed arc of 28
 * that spins. When stalled the arc stands still. In between, the ring takes the percentage without
 * the cut made for the label.
 */
function DownloadRing({ update }: { readonly update: Extract<UpdateState, { phase: 'downloading' }> }) {
  const percent = updatePercent(update.percent)
  const isUncertain = isPreparingDownload(update) || percent === 100
  return (
    <ProgressRing
      size={20}
      radius={7.5}
      percent={isUncertain ? 28 : percent}
      isSpinning={isUncertain && !update.stalled}
    />
  )
}

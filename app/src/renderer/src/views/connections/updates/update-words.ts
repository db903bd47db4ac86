/*
 * Turns an update standing into the words shown for it. updateWords gives the title and
 * description, going to failedWords after a failure and to phaseWords otherwise; progressWords
 * gives the line under the bar. That line falls back to a general sentence when downloadDetails
 * has nothing measured to tell. The functions keep no state, and the figures pass through isKnown
 * before they are written.
 */
import type { UpdateState } from '#shared/views/updates.ts'
import { plural } from '../../../components/plural.ts'
import type { UpdateStanding } from './update-standing.ts'

type Downloading = Extract<UpdateState, { phase: 'downloading' }>
type Words = readonly [title: string, description: string]

export function updateWords(standing: UpdateStanding): Words {
  const { update, hasFailed, isCancelling, preparingRestart } = standing
  // The order ranks what is told: saving drafts before a restart hides the rest, and a cancel
  // under way hides a failure.
  if (preparingRestart) return ['Getting ready to restart', 'Checking outgoing mail and saving your open drafts…']
  if (isCancelling) {
    return ['Cancelling your download', 'Stopping the transfer. You can retry when it finishes stopping.']
  }
  return hasFailed ? failedWords(update) : phaseWords(standing)
}

function failedWords({ phase }: UpdateState): Words {
  // The phase tells which action failed: in 'ready' it was the install, in 'downloading' the
  // cancel, and in the phases left to default the start of a download.
  switch (phase) {
    case 'error':
      return ['The update couldn’t complete', 'Your current version is still available. Check again to retry.']
    case 'ready':
      return ['The update couldn’t install', 'Your download is ready. Try restarting again.']
    case 'downloading':
      return ['Download needs attention', 'Try cancelling again, or let the download finish.']
    default:
      return ['The download couldn’t start', 'Try downloading again when you’re ready.']
  }
}

/**
 * The flags left in the rest object are what downloadTitle needs.
 */
function phaseWords({ update, installing, ...standing }: UpdateStanding): Words {
  switch (update.phase) {
    case 'idle':
      return ['Keep TolvaneMail up to date', 'Check for the latest improvements when you’re ready.']
    case 'checking':
      return ['Checking for updates', 'Checking for a newer version…']
    case 'current':
      return ['You’re up to date', 'This is the newest version.']
    case 'available':
      return [
        update.cancelled ? 'Download cancelled' : 'A fresh version is ready',
        `Version ${update.version} is available. Download it whenever you’re ready.`,
      ]
    case 'downloading':
      return [downloadTitle(standing), `TolvaneMail ${update.version} · You can keep using your mail.`]
    case 'ready':
      return installing
        ? ['Restarting TolvaneMail…', 'The installer will guide you through the update.']
        : ['Ready when you are', `Version ${update.version} is ready. Restart to install the update.`]
    case 'unsupported':
      return [
        'Updates aren’t available in this build',
        'This build has no update channel. Install a release build to receive updates here.',
      ]
    case 'error':
      // updateStanding counts this phase as failed, so updateWords has already gone to
      // failedWords; the case keeps the switch complete.
      return failedWords(update)
  }
}

function downloadTitle({
  isStalled,
  isPreparing,
  isFinishing,
}: Pick<UpdateStanding, 'isStalled' | 'isPreparing' | 'isFinishing'>): string {
  // A stall is asked before the other two, since a download may stall before its first byte or
  // after its last.
  if (isStalled) return isFinishing ? 'Still preparing your update' : 'Waiting for download progress'
  if (isPreparing) return 'Preparing your download'
  return isFinishing ? 'Finishing your download' : 'Downloading your update'
}

/** Where a download is, on the line under its bar. */
export function progressWords({ update, isPreparing, isFinishing, isStalled, isCancelling }: UpdateStanding): string {
  if (update.phase !== 'downloading') {
    return update.phase === 'ready' ? 'Download complete' : 'Download begins when you choose'
  }
  if (isStalled) {
    return isFinishing
      ? 'Preparing the downloaded update is taking longer than usual.'
      : 'No download progress for at least 30 seconds. You can keep using your mail while we wait.'
  }
  if (isPreparing) return 'Connecting to the update server…'
  if (isFinishing) return 'Finishing up before installation…'
  // While cancelling, or with neither amount nor rate known, the left side is false or '' and the
  // general sentence takes over.
  return (!isCancelling && downloadDetails(update)) || 'Downloading in the background'
}

/** Such as "About 2 minutes left", or ''. It never promises less than it may take. */
export function downloadEstimate(seconds: number | undefined): string {
  // Zero counts as no estimate, just like undefined, NaN or a negative number.
  if (!isKnown(seconds) || seconds === 0) return ''
  // Rounds up to the next ten: 8 gives 10, and 55 gives 60 seconds rather than a minute.
  if (seconds < 60) return `About ${Math.ceil(seconds / 10) * 10} seconds left`
  // Rounds up too: 90 seconds are 1.5 minutes and read as 2, and 3590 seconds become 60, which
  // already reads as more than an hour.
  const minutes = Math.ceil(seconds / 60)
  return minutes < 60 ? `About ${plural(minutes, 'minute')} left` : 'More than an hour left'
}

/** Such as "42.4 MB of 100.0 MB · 2.0 MB/s". Only what has been measured. */
export function downloadDetails(download: Omit<Downloading, 'phase' | 'version'>): string {
  const { transferred, total, bytesPerSecond, percent, stalled } = download
  // A total of zero is no measure, so the amount is left out.
  const amount = isKnown(transferred) && isKnown(total) && total > 0
  // Once stalled or at 100 percent, the last measured rate no longer describes anything, so it is
  // dropped.
  const rate = !stalled && isKnown(bytesPerSecond) && bytesPerSecond > 0 && percent < 100
  // A missing part is false here and filtered out, so the dot stands just between two parts. The
  // smaller of the two figures is shown, so the amount never exceeds its total.
  return [amount && `${size(Math.min(transferred, total))} of ${size(total)}`, rate && `${size(bytesPerSecond)}/s`]
    .filter(Boolean)
    .join(' · ')
}

function isKnown(figure: number | undefined): figure is number {
  return figure !== undefined && Number.isFinite(figure) && figure >= 0
}

/**
 * Units are decimal: 42,400,000 bytes read 42.4 MB, and 800,000 read 800 KB.
 */
function size(bytes: number): string {
  return bytes >= 1_000_000 ? `${(bytes / 1_000_000).toFixed(1)} MB` : `${Math.round(bytes / 1000)} KB`
}

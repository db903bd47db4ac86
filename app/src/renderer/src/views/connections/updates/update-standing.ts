import type { UpdateState } from '#shared/views/updates.ts'
import { isPreparingDownload, updatePercent } from '../../../window/updates/download-figures.ts'

/** What is known of an update beside its state: what the user has asked for, and what came of it. */
export interface UpdateRequest {
  /** Why the last action failed, or ''. */
  readonly error: string
  /** The installer has been asked for. */
  readonly installing: boolean
  /** The windows are saving their drafts. */
  readonly preparingRestart: boolean
}

/** All that the panel draws from. */
export interface UpdateStanding extends UpdateRequest {
  readonly update: UpdateState
  /** The new one. */
  readonly version: string | undefined
  readonly percent: number
  readonly hasFailed: boolean
  /** Nothing has arrived yet. */
  readonly isPreparing: boolean
  /** All has arrived, and is being looked over. */
  readonly isFinishing: boolean
  readonly isStalled: boolean
  readonly isCancelling: boolean
}

export function updateStanding(update: UpdateState, request: UpdateRequest): UpdateStanding {
  const coming = update.phase === 'downloading' ? update : undefined
  const error = request.error || (update.phase === 'ready' && update.installError) || ''
  const percent = coming ? updatePercent(coming.percent) : update.phase === 'ready' ? 100 : 0
  return {
    ...request,
    update,
    error,
    version: 'version' in update ? update.version : undefined,
    percent,
    hasFailed: error !== '' || update.phase === 'error',
    isPreparing: coming !== undefined && isPreparingDownload(coming),
    isFinishing: coming !== undefined && percent === 100,
    isStalled: coming?.stalled === true,
    isCancelling: coming?.cancelling === true,
  }
}

/** A check must not take away what can already be downloaded or installed. */
export function mayCheckForUpdate(phase: UpdateState['phase']): boolean {
  return !['checking', 'available', 'downloading', 'ready'].includes(phase)
}

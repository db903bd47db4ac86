import { useEffect, useEffectEvent, useState } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { followUpdate } from './follow-update.ts'

export interface UpdateActions {
  /** Why the last action failed, or ''. */
  readonly failure: string
  /** The windows are saving their drafts. */
  readonly isPreparing: boolean
  /** The installer has been asked for: the application ends soon, or says why not. */
  readonly isInstalling: boolean
  readonly download: () => Promise<void>
  readonly cancel: () => Promise<void>
  readonly install: () => Promise<void>
  /** Another component has a newer state. */
  readonly change: (update: UpdateState) => void
}

/** What went wrong, and the phase that it left the update in. In any other phase it is no longer true. */
interface Failure {
  readonly sentence: string
  readonly phase: UpdateState['phase']
}

/** What the user can do about an update. Every action shows its effect at once, and the true state follows. */
export function useUpdateActions(
  update: UpdateState | undefined,
  setUpdate: (update: UpdateState) => void,
): UpdateActions {
  const [failure, setFailure] = useState<Failure>()
  const [isPreparing, setPreparing] = useState(false)
  const [isAccepted, setAccepted] = useState(false)
  const isInstalling = isAccepted || (update?.phase === 'ready' && update.installing === true)
  const isMoving = isInstalling || update?.phase === 'downloading' || update?.phase === 'checking'

  const takeDownload = (next: UpdateState) => {
    setUpdate(next)
    if (next.phase !== 'error') return
    setFailure({ sentence: `Could not download the update: ${next.message}`, phase: 'error' })
  }

  const download = async () => {
    if (update?.phase !== 'available') return
    const { version, release } = update
    setFailure(undefined)
    setUpdate({ phase: 'downloading', version, release, percent: 0 })
    try {
      takeDownload(await window.tolvane.downloadUpdate())
    } catch (error) {
      setUpdate(update)
      setFailure({ sentence: `Could not download the update: ${ipcErrorMessage(error)}`, phase: 'available' })
    }
  }

  const cancel = async () => {
    if (update?.phase !== 'downloading' || update.cancelling) return
    setFailure(undefined)
    setUpdate({ ...update, cancelling: true })
    try {
      setUpdate(await window.tolvane.cancelUpdateDownload())
    } catch {
      setFailure({ sentence: 'Could not cancel the download. Try again.', phase: 'downloading' })
      await window.tolvane.updateStatus().then(setUpdate, () => {}) // the next reading brings it
    }
  }

  const install = async () => {
    if (update?.phase !== 'ready' || isPreparing || isInstalling) return
    const { installError: _, ...ready } = update
    setFailure(undefined)
    setUpdate(ready)
    setPreparing(true)
    try {
      await window.tolvane.installUpdate()
      setAccepted(true)
    } catch (error) {
      setUpdate({ ...ready, installing: false })
      setFailure({ sentence: `Could not install the update: ${ipcErrorMessage(error)}`, phase: 'ready' })
    } finally {
      setPreparing(false)
    }
  }

  /** Also of what began before this window was there. */
  const follow = useEffectEvent((next: UpdateState) => {
    if (update?.phase === 'downloading') return takeDownload(next)
    setUpdate(next)
    if (!isInstalling || (next.phase === 'ready' && next.installing)) return
    setAccepted(false)
    const reason = next.phase === 'ready' ? next.installError : next.phase === 'error' && next.message
    if (reason) setFailure({ sentence: `Could not install the update: ${reason}`, phase: next.phase })
  })
  useEffect(() => (isMoving ? followUpdate((next) => follow(next)) : undefined), [isMoving])

  const change = (state: UpdateState) => {
    setFailure(undefined)
    setUpdate(state)
  }
  const sentence = failure && failure.phase === update?.phase ? failure.sentence : ''
  return { failure: sentence, isPreparing, isInstalling, download, cancel, install, change }
}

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

/** What the user can do about an update. Every action shows its effect at once, and the true state follows. */
export function useUpdateActions(
  update: UpdateState | undefined,
  setUpdate: (update: UpdateState) => void,
): UpdateActions {
  const [failure, setFailure] = useState('')
  const [isPreparing, setPreparing] = useState(false)
  const [isAccepted, setAccepted] = useState(false)
  const isInstalling = isAccepted || (update?.phase === 'ready' && update.installing === true)

  const download = async () => {
    if (update?.phase !== 'available') return
    const { version, release } = update
    setFailure('')
    setUpdate({ phase: 'downloading', version, release, percent: 0 })
    const endFollowing = followUpdate(setUpdate)
    try {
      const answer = await window.tolvane.downloadUpdate()
      setUpdate(answer)
      if (answer.phase === 'error') setFailure(`Could not download the update: ${answer.message}`)
    } catch (error) {
      setUpdate(update)
      setFailure(`Could not download the update: ${ipcErrorMessage(error)}`)
    } finally {
      endFollowing()
    }
  }

  const cancel = async () => {
    if (update?.phase !== 'downloading' || update.cancelling) return
    setUpdate({ ...update, cancelling: true })
    try {
      setUpdate(await window.tolvane.cancelUpdateDownload())
      setFailure('')
    } catch {
      setFailure('Could not cancel the download. Try again.')
      await window.tolvane.updateStatus().then(setUpdate, () => {}) // the next refresh brings it
    }
  }

  const install = async () => {
    if (update?.phase !== 'ready' || isPreparing || isInstalling) return
    const { installError: _, ...ready } = update
    setFailure('')
    setUpdate(ready)
    setPreparing(true)
    try {
      await window.tolvane.installUpdate()
      setAccepted(true)
    } catch (error) {
      setUpdate({ ...ready, installing: false })
      setFailure(`Could not install the update: ${ipcErrorMessage(error)}`)
    } finally {
      setPreparing(false)
    }
  }

  const watchInstall = useEffectEvent((state: UpdateState) => {
    setUpdate(state)
    if (state.phase === 'ready' && state.installing) return
    setAccepted(false)
    const reason = state.phase === 'ready' ? state.installError : state.phase === 'error' && state.message
    if (reason) setFailure(`Could not install the update: ${reason}`)
  })
  useEffect(() => (isInstalling ? followUpdate((state) => watchInstall(state)) : undefined), [isInstalling])

  const change = (state: UpdateState) => {
    setFailure('')
    setUpdate(state)
  }
  return { failure, isPreparing, isInstalling, download, cancel, install, change }
}

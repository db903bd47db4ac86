import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import type { PushPayloads } from '#shared/bridge.ts'
import { useModalLayer } from '../../components/dialog/use-modal-layer.ts'
import { holdKeys } from '../../window/held-keys.ts'
import { saveOpenDrafts, setPreparingUpdate } from '../../window/updates/update-restart.ts'
import { composePopoutId } from '../compose-popout.ts'
import { clearUpdateResume, saveUpdateResume } from './resume-record.ts'
import './UpdateRestartGuard.css'

export interface UpdateRestartGuardProps {
  /** The address of the connected mailbox. */
  readonly accountId: string | undefined
}

/**
 * Before an update restarts the application it freezes the window, stores what is being written, and says so. When nothing
 * comes of the restart, the window is as it was.
 */
export function UpdateRestartGuard({ accountId }: UpdateRestartGuardProps) {
  const [notice, setNotice] = useState('')
  const current = useRef<string>(undefined)

  const prepare = useEffectEvent(async ({ id, version }: PushPayloads['prepareUpdateRestart']) => {
    if (current.current !== undefined) return
    current.current = id
    setPreparingUpdate(true)
    setNotice('Saving your drafts before restarting…')
    const isSaved = await saveOpenDrafts()
    if (current.current !== id) return // released meanwhile
    if (isSaved) {
      if (composePopoutId() === null) saveUpdateResume(version, accountId)
      setNotice('Drafts saved. Restarting TolvaneMail…')
    }
    window.tolvane.finishUpdatePreparation(id, isSaved)
  })

  useEffect(() => {
    const thaw = () => {
      current.current = undefined
      setPreparingUpdate(false)
      setNotice('')
    }
    const endPreparing = window.tolvane.onPrepareUpdateRestart((request) => prepare(request))
    const endReleasing = window.tolvane.onReleaseUpdateRestart((id) => {
      if (id !== current.current) return
      clearUpdateResume()
      thaw()
    })
    return () => {
      endPreparing()
      endReleasing()
      thaw()
    }
  }, [])

  return notice && <FrozenWindow>{notice}</FrozenWindow>
}

/** Lies over the window. Nothing behind it takes a press, and no key gets past it. */
function FrozenWindow({ children }: { readonly children: string }) {
  const layer = useRef<HTMLDivElement>(null)
  useModalLayer(layer, () => layer.current?.focus())
  useEffect(holdKeys, [])
  return createPortal(
    <div ref={layer} className="update-restart-guard" role="status" aria-live="polite" tabIndex={-1}>
      <p>{children}</p>
    </div>,
    document.body,
  )
}

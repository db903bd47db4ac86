import { useRef, useState } from 'react'
import { syncHealth } from '#shared/text/sync-health.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { tellViewsOfChange } from '../../window/changes-elsewhere.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { sendWindowEvent } from '../../window/window-events.ts'
import type { CommandActions } from './commands.ts'
import { type PaletteOutcome, paletteSettle } from './palette-rules.ts'

type Work = Pick<CommandActions, 'review' | 'checkAiProvider' | 'retryFailedItems' | 'buildBrief' | 'sync' | 'undo'>

export interface PaletteWork {
  /** What is being done, without the dots behind it. */
  readonly busy: string | undefined
  readonly error: string | undefined
  readonly notice: string | undefined
  readonly clearResult: () => void
  readonly actions: Work
}

/** What the palette has the background process do, one at a time. */
export function usePaletteWork(
  isOpen: () => boolean,
  { onNavigate, onRefresh, onClose }: { onNavigate: Navigate; onRefresh: () => void; onClose: () => void },
): PaletteWork {
  const [busy, setBusy] = useState<string>()
  const [result, setResult] = useState<{ readonly error?: string; readonly notice?: string }>({})
  const isRunning = useRef(false)

  /** Whoever has closed the palette is elsewhere by now: then what comes of it only refreshes. */
  const goTo: Navigate = (view) => {
    if (isOpen()) onNavigate(view)
  }
  const run = async (what: string, work: () => Promise<PaletteOutcome>, undoneActionId?: string) => {
    if (isRunning.current) return
    isRunning.current = true
    setBusy(what)
    setResult({})
    try {
      const { refresh, close, ...told } = paletteSettle(await work())
      if (refresh || !isOpen()) {
        onRefresh()
        tellViewsOfChange([], undoneActionId)
      }
      setResult(told)
      if (close && isOpen()) onClose()
    } catch (error) {
      setResult({ error: ipcErrorMessage(error) })
    } finally {
      isRunning.current = false
      setBusy(undefined)
    }
  }

  const actions: Work = {
    review: () =>
      run('Reviewing', async () => {
        const { error, failed = 0 } = await window.tolvane.runReviewer(50)
        goTo('triage')
        if (error) return error
        return failed > 0 ? `${failed} items failed. Open Agent recovery in Triage to retry.` : undefined
      }),
    checkAiProvider: () =>
      run('Checking the AI provider', async () => {
        const { ok, message } = await window.tolvane.checkAiProvider()
        if (!ok) return message
        goTo('agents')
      }),
    retryFailedItems: (incidentId) =>
      run('Retrying failed items', async () => {
        const { error, note } = await window.tolvane.retryFailedItems(incidentId)
        sendWindowEvent('tolvane:agent-failure-change')
        if (error) return error
        goTo('agents')
        return note ? { notice: note } : undefined
      }),
    buildBrief: () =>
      run('Writing the brief', async () => {
        const { error } = await window.tolvane.generateBrief()
        if (error) return error
        goTo('brief')
      }),
    sync: () => run('Syncing', async () => ((await window.tolvane.syncNow()) ? undefined : whyNoSync())),
    undo: (actionId) =>
      run(
        'Undoing',
        async () => {
          await window.tolvane.undoAction(actionId)
        },
        actionId,
      ),
  }
  return { busy, error: result.error, notice: result.notice, clearResult: () => setResult({}), actions }
}

async function whyNoSync(): Promise<string> {
  const { account, sync } = await window.tolvane.connectionStatus()
  if (!account) return 'Nothing to sync — no mailbox is connected yet.'
  const health = syncHealth(sync)
  return 'message' in health ? health.message : 'A sync is running already.'
}

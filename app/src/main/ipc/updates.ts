import type { AppWindow } from '@tolvane/desktop/desktop.ts'
import type { StatusCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import { isAnyDraftSendClaimed } from '../sending/send-claims.ts'
import type { RestartWindow, UpdateRestart } from '../updates/update-restart.ts'
import { NOT_READY } from '../updates/updater.ts'
import { refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'
import { push } from './push.ts'

type UpdateCalls = Pick<
  StatusCalls,
  | 'updateStatus'
  | 'checkForUpdate'
  | 'downloadUpdate'
  | 'cancelUpdateDownload'
  | 'installUpdate'
  | 'finishUpdatePreparation'
>

export function updateHandlers({ backups, compose, desktop, updater, updateRestart }: Services): Handlers<UpdateCalls> {
  return {
    updateStatus: () => updater.updateState(),
    checkForUpdate: () => updater.checkForUpdate(),
    downloadUpdate: () => updater.downloadUpdate(),
    cancelUpdateDownload: () => updater.cancelUpdateDownload(),
    installUpdate: async () => {
      const update = updater.updateState()
      if (update.phase !== 'ready') refuse(NOT_READY)
      if (updater.isInstalling) return
      backups.refuseWhileAtWork()
      const windows = desktop.windows.all().map((window) => restartWindow(window, updateRestart))
      const hasOutgoing = () => compose.hasOutgoing() || isAnyDraftSendClaimed()
      await updateRestart.run(windows, update.version, hasOutgoing, (onFailure) => updater.installUpdate(onFailure))
    },
    finishUpdatePreparation: ({ window }, id, saved) => updateRestart.acknowledge(window.id, id, saved),
  }
}

/** From the request on it stays open, or what it is saving would be lost. */
function restartWindow(window: AppWindow, updateRestart: UpdateRestart): RestartWindow {
  let allowClose = () => {}
  return {
    id: window.id,
    prepare(request) {
      allowClose = window.refuseClose(() => updateRestart.keepsWindows)
      push(window, 'prepareUpdateRestart', request)
    },
    release(id) {
      allowClose()
      push(window, 'releaseUpdateRestart', id)
    },
  }
}

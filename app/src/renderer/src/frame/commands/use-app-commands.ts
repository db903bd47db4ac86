/*
 * Takes the commands that come over the bridge, reads the state of the page at that moment, lets
 * the router decide and calls what fits the route. A null route passes all three checks, so
 * nothing happens.
 */
import { useEffect, useEffectEvent } from 'react'
import type { AppCommand } from '#shared/bridge.ts'
import { activeThread } from '../../window/commands/active-thread.ts'
import { isBlockingModal, isEditable } from '../../window/commands/focus-facts.ts'
import { isPreparingUpdate } from '../../window/updates/update-restart.ts'
import { composePopoutId } from '../compose-popout.ts'
import { type AppCommandContext, routeAppCommand } from './route-app-command.ts'

export interface AppCommandHandlers {
  readonly inMail: boolean
  readonly onNewMessage: () => void
  /** Goes to the mail view first if it has to. */
  readonly onSearchMail: (navigate: boolean) => void
}

/** Carries out what the user chooses in the application's menu while this window has the focus. */
export function useAppCommands(handlers: AppCommandHandlers): void {
  // As an effect event it sees the handlers of the latest render, so the subscription below is
  // made once and still reaches the current ones.
  const carryOut = useEffectEvent((command: AppCommand) => {
    if (isPreparingUpdate()) return
    const route = routeAppCommand(command, readContext(handlers.inMail))
    if (route?.kind === 'new-message') handlers.onNewMessage()
    if (route?.kind === 'search-mail') handlers.onSearchMail(route.navigate)
    if (route?.kind === 'reply') activeThread()?.reply(route.mode)
  })
  // The arrow returns what onAppCommand returns, which React takes as the cleanup of the effect.
  useEffect(() => window.tolvane.onAppCommand((command) => carryOut(command)), [])
}

function readContext(inMail: boolean): AppCommandContext {
  const focused = document.activeElement
  return {
    editable: isEditable(focused),
    inComposer: Boolean(focused?.closest('.composer')),
    modalOpen: [...document.querySelectorAll('[aria-modal]')].some(isBlockingModal),
    popout: composePopoutId() !== null,
    inMail,
  }
}

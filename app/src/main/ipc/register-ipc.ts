import type { Windows } from '@tolvane/desktop/desktop.ts'
import type { TolvaneCalls } from '#shared/bridge.ts'
import { CHANNEL } from '#shared/channels.ts'
import { refuse } from './arguments.ts'
import { type Handlers, TAKES_CALL } from './handlers.ts'

type AnyHandler = (...args: readonly unknown[]) => unknown

/** Answers the windows from now on, so it comes before the first of them. `handlers` are the families joined. */
export function registerIpc(windows: Windows, handlers: Partial<Handlers>): void {
  const byChannel = new Map<string, AnyHandler>()
  for (const [name, handler] of Object.entries(handlers) as [keyof TolvaneCalls, AnyHandler][]) {
    byChannel.set(CHANNEL[name], handler)
  }
  const takesCall = new Set<string>(TAKES_CALL.map((name) => CHANNEL[name]))

  windows.answer((call) => {
    const handler = byChannel.get(call.channel) ?? refuse('TolvaneMail has no such call.')
    return takesCall.has(call.channel) ? handler(call, ...call.args) : handler(...call.args)
  })
}

import type { AppCommand } from '#shared/bridge.ts'
import type { ReplyMode } from '../../window/commands/active-thread.ts'

const REPLY_MODES = { reply: 'reply', 'reply-all': 'reply_all', forward: 'forward' } as const

/** What the page is like when a command arrives. */
export interface AppCommandContext {
  /** The user is typing into a field. */
  readonly editable: boolean
  /** The focus is in a composer, be it on one of its buttons. */
  readonly inComposer: boolean
  /** The palette or a dialog is open. */
  readonly modalOpen: boolean
  readonly popout: boolean
  /** The mail view shows already. */
  readonly inMail: boolean
}

export type AppCommandRoute =
  | { readonly kind: 'new-message' }
  | { readonly kind: 'reply'; readonly mode: ReplyMode }
  /** `navigate` is false where the mail view shows: going there again would drop its route filter. */
  | { readonly kind: 'search-mail'; readonly navigate: boolean }

/** Whether the command may run with the focus where it is. A reply that is being written is never left behind. */
export function appCommandAllowed(
  command: AppCommand,
  { editable, inComposer, modalOpen }: Pick<AppCommandContext, 'editable' | 'inComposer' | 'modalOpen'>,
): boolean {
  if (command === 'new-message') return true
  if (inComposer || modalOpen) return false
  return command === 'search-mail' || !editable
}

/** What the command means in this window, or null when it has nothing to do here. */
export function routeAppCommand(command: AppCommand, context: AppCommandContext): AppCommandRoute | null {
  if (!appCommandAllowed(command, context)) return null
  if (command === 'new-message') return { kind: 'new-message' }
  if (context.popout) return null
  if (command === 'search-mail') return { kind: 'search-mail', navigate: !context.inMail }
  return { kind: 'reply', mode: REPLY_MODES[command] }
}

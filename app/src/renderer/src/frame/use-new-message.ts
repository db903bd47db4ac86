import { useAction } from '../hooks/use-action.ts'
import { withKeysHeld } from '../window/held-keys.ts'

const NEW_MESSAGE_COOLDOWN_MS = 500 // a held Ctrl+N asks again and again

export interface NewMessage {
  /** Why the last one could not be started, or ''. */
  readonly failure: string
  /** Opens an empty draft in a window of its own. */
  readonly start: () => void
}

export function useNewMessage(): NewMessage {
  const { failure, run } = useAction<'open'>(NEW_MESSAGE_COOLDOWN_MS)
  const open = () =>
    withKeysHeld(async () => {
      const { id } = await window.tolvane.createComposeDraft({ mode: 'new' })
      await window.tolvane.popOutCompose(id)
    })
  return {
    failure: failure && `Could not start a new message: ${failure}`,
    start: () => void run('open', open),
  }
}

import { useAction } from '../../../hooks/use-action.ts'
import type { Attempt } from '../../../hooks/use-problem.ts'

export interface MailboxAction<Name extends string> {
  readonly running: Name | null
  readonly act: (name: Name, work: () => Promise<unknown>) => void
}

/** Changes the connected mailbox, one thing at a time. It ends when the window around us has read what came of it. */
export function useMailboxAction<Name extends string>(
  attempt: Attempt,
  onRefresh: () => Promise<void>,
): MailboxAction<Name> {
  const { running, run } = useAction<Name>()
  const act = (name: Name, work: () => Promise<unknown>) =>
    void run(name, () =>
      attempt(async () => {
        await work()
        await onRefresh() // or the button would be there once more before the card has moved on
      }, 'Could not complete that action'),
    )
  return { running, act }
}

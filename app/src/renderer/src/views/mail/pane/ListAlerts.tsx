import { Button } from '../../../components/Button.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import type { Loaded } from '../../../hooks/use-loaded.ts'
import type { InboxModel } from '../state/use-inbox.ts'

export interface ListAlertsProps {
  readonly inbox: InboxModel
  /** Why the list could not be read, or ''. */
  readonly failure: string
  readonly onRetry: () => void
  /** What the filter menu offers. */
  readonly routes: Loaded<unknown>
}

/** What could not be read, each with the way to try it again. */
export function ListAlerts({ inbox: { state, reads }, failure, onRetry, routes }: ListAlertsProps) {
  const { locations, capabilities } = state.hasFailed
  return (
    <>
      {failure && (
        <ErrorNote>
          Could not refresh this mailbox view. {failure} <Button onClick={onRetry}>Retry</Button>
        </ErrorNote>
      )}
      {(locations || capabilities) && (
        <ErrorNote>
          Could not load mailbox locations. <Button onClick={() => reads.refreshMailbox()}>Retry locations</Button>
        </ErrorNote>
      )}
      {routes.state === 'failed' && (
        <ErrorNote>
          Could not load route filters. <Button onClick={routes.reload}>Retry routes</Button>
        </ErrorNote>
      )}
    </>
  )
}

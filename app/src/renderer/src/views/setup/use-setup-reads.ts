import { type Loaded, useLoaded } from '../../hooks/use-loaded.ts'
import { usePolling } from '../../hooks/use-polling.ts'
import { failureMessage } from '../../ipc-error-message.ts'

const HISTORY_POLL_MS = 20_000

/** What Setup reads by itself. What fails holds up nothing else. `mailAsOf` changes with what the sync has brought. */
export function useSetupReads(mailAsOf: string) {
  const profile = useLoaded('profile', () => window.tolvane.profile())
  const routes = useLoaded('routes', () => window.tolvane.providerRoutes())
  const settings = useLoaded('agents', () => window.tolvane.agents())
  /** Asking is also what moves the reading of the history on: its finished parts are taken in then. */
  const history = useLoaded('history', () => window.tolvane.backfillState(), mailAsOf)
  usePolling(HISTORY_POLL_MS, history.reload)
  const reads: readonly (readonly [Loaded<unknown>, string])[] = [
    [profile, 'Could not load the work profile'],
    [routes, 'Could not load AI provider routes'],
    [settings, 'Could not load agent settings'],
    [history, 'Could not load mail-history progress'],
  ]
  const failed = reads.find(([{ message }]) => message)
  return {
    profile,
    routes,
    settings,
    history,
    /** Why one of them could not be read, or ''. */
    failure: failed ? failureMessage(failed[1], failed[0].message) : '',
    readAgain() {
      for (const [{ reload }] of reads) reload()
    },
  }
}

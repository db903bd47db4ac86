import { useEffect, useEffectEvent, useState } from 'react'
import type { AgentConfig, AutonomyAvailability } from '#shared/views/agents.ts'
import type { BackfillState } from '#shared/views/memory.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { usePolling } from '../../hooks/use-polling.ts'
import { setupFailure } from './setup-failure.ts'

const HISTORY_POLL_MS = 20_000

/** Each part is absent until it has been read. */
export interface Known {
  readonly profile?: Profile
  readonly routes?: readonly ProviderRoute[]
  readonly agents?: readonly AgentConfig[]
  readonly availability?: AutonomyAvailability
  readonly history?: BackfillState
}

export interface SetupReads {
  readonly known: Known
  /** For the answer of a change, which gives the whole part anew. */
  readonly learn: (more: Known) => void
  readonly readAgain: () => void
}

interface Read {
  readonly failure: string
  readonly ask: () => Promise<Known>
}

/** Asking is also what moves the reading of the history on: its finished parts are taken in then. */
const HISTORY: Read = {
  failure: 'Could not load mail-history progress',
  ask: async () => ({ history: await window.tolvane.backfillState() }),
}

const READS: readonly Read[] = [
  { failure: 'Could not load the work profile', ask: async () => ({ profile: await window.tolvane.profile() }) },
  {
    failure: 'Could not load AI provider routes',
    ask: async () => ({ routes: await window.tolvane.providerRoutes() }),
  },
  { failure: 'Could not load agent settings', ask: () => window.tolvane.agents() },
  HISTORY,
]

/** What Setup reads by itself. What fails holds up nothing else. */
export function useSetupReads(onFailure: (message: string) => void): SetupReads {
  const [known, setKnown] = useState<Known>({})
  const [turn, setTurn] = useState(0)
  const learn = (more: Known) => setKnown((last) => ({ ...last, ...more }))
  const fail = useEffectEvent(onFailure)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another turn is what to read again for
  useEffect(() => {
    let isWanted = true
    for (const { ask, failure } of READS) {
      ask().then(
        (answer) => isWanted && learn(answer),
        (error) => isWanted && fail(setupFailure(failure, error)),
      )
    }
    return () => {
      isWanted = false
    }
  }, [turn])

  usePolling(HISTORY_POLL_MS, () =>
    HISTORY.ask().then(learn, (error) => onFailure(setupFailure(HISTORY.failure, error))),
  )

  return { known, learn, readAgain: () => setTurn((last) => last + 1) }
}

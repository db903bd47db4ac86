import { useCallback, useEffect, useMemo, useRef, useState } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { usePolling } from '../../hooks/use-polling.ts'
import { useWindowReturn } from '../../hooks/use-window-return.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'
import { useWindowEvent } from '../../window/window-events.ts'
import { countOpenFailures, type Known, readSystem } from './read-system.ts'
import { spaced } from './spaced.ts'

const REFRESH_MS = 60_000
const FAILURE_COUNT_MS = 15_000
/** While mail comes in. What the screens say of it would be wrong for a minute. */
const SYNC_MS = 5000
/** Between two refreshes that other components ask for by the window event. */
const ASKED_REFRESH_MS = 3000

export interface SystemStatus extends Known {
  /** What could not be read, as the user hears it, or ''. */
  readonly failure: string
  /** Ends when all has been read. Always the same function, like the other two. */
  readonly refresh: () => Promise<void>
  /** Reads also what a refresh leaves out because it never changes. */
  readonly retry: () => void
  readonly setUpdate: (update: UpdateState) => void
}

/** The one picture of the system that all of the main window draws from. */
export function useSystemStatus(): SystemStatus {
  const [known, setKnown] = useState<Known>({ hasBriefToday: false, agentFailureCount: 0 })
  const [infoFailure, setInfoFailure] = useState('')
  const [refreshFailure, setRefreshFailure] = useState('')
  const learn = useCallback((news: Partial<Known>) => setKnown((last) => ({ ...last, ...news })), [])

  // They may overlap: one that hangs must not keep the next from being asked.
  const turns = useRef({ asked: 0, heard: 0 })
  const refresh = useCallback(async () => {
    const turn = ++turns.current.asked
    const { known, failures } = await readSystem()
    if (turn < turns.current.heard) return // what was asked later has been answered, perhaps after a change
    turns.current.heard = turn
    learn(known)
    setRefreshFailure(refreshSentence(failures))
  }, [learn])
  const retry = useCallback(() => {
    refresh()
    window.tolvane.appInfo().then(
      (info) => {
        learn({ info })
        setInfoFailure('')
      },
      (error) => setInfoFailure(`App details: ${ipcErrorMessage(error)}`),
    )
  }, [refresh, learn])
  useEffect(retry, [retry])
  usePolling(REFRESH_MS, () => void refresh()) // not waited for

  const asked = useMemo(() => spaced(refresh, ASKED_REFRESH_MS), [refresh])
  useEffect(() => asked.end, [asked])
  useWindowEvent('tolvane:refresh', asked.ask)
  useWindowReturn(asked.ask)

  const followSync = async () => {
    const reads = [window.tolvane.connectionStatus(), window.tolvane.storeStatus()] as const
    const news = await Promise.all(reads).catch(() => null) // the next refresh says why
    if (news) learn({ connection: news[0], status: news[1] })
  }
  usePolling(known.connection?.sync.running ? SYNC_MS : null, followSync)

  const countFailures = async () => {
    const incidents = await window.tolvane.agentFailureHistory().catch(() => null) // the next refresh says why
    if (incidents) learn(countOpenFailures(incidents))
  }
  usePolling(FAILURE_COUNT_MS, countFailures)
  useWindowEvent('tolvane:agent-failure-change', countFailures)

  const setUpdate = useCallback((update: UpdateState) => learn({ update }), [learn])
  const failure = [infoFailure, refreshFailure].filter(Boolean).join(' ')
  return { ...known, failure, refresh, retry, setUpdate }
}

function refreshSentence(failures: readonly string[]): string {
  if (failures.length === 0) return ''
  return `Some information could not be refreshed (${failures.join('; ')}). Data that did refresh is shown.`
}

import { useRef } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import { isAgentOn } from '../../agents/is-agent-on.ts'
import { EmptyState } from '../../components/EmptyState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { usePolling } from '../../hooks/use-polling.ts'
import { useMailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { useSteadyRow } from '../../rows/use-steady-row.ts'
import { useViewPrefs } from '../../window/use-view-prefs.ts'
import { QueueBar } from './QueueBar.tsx'
import { QueueFoot } from './QueueFoot.tsx'
import { QueueHeader, ReviewButton } from './QueueHeader.tsx'
import { QueueList } from './QueueList.tsx'
import { QueueNotes } from './QueueNotes.tsx'
import { useQueue } from './queue/use-queue.ts'
import { KEYS } from './triage-keys.ts'
import { TRIAGE_TABS, type TriageTab } from './triage-tabs.ts'
import { TAB_LABEL, tabNote, triageEmptyState, triageTotal } from './triage-words.ts'
import { useBulk } from './use-bulk.ts'
import { type HeaderRuns, useHeaderRuns } from './use-header-runs.ts'
import { useOffers } from './use-offers.ts'
import { useOpenTab } from './use-open-tab.ts'
import { useReport } from './use-report.ts'
import { useSelection } from './use-selection.ts'
import './Triage.css'

export interface TriageProps {
  readonly status: StoreStatus | undefined
  readonly agents: readonly AgentConfig[] | undefined
  /** The tab that was asked for; undefined leaves the choice to the view. */
  readonly focus: TriageTab | undefined
  /** The thread that was asked for with it. */
  readonly threadInView?: string | undefined
  /** Another number with each navigation: to ask for the same tab again opens it again. */
  readonly navigation: number
  readonly onRefresh: () => void
}

/** What needs the user, by when it does. Each row is worked by single keys. */
export function Triage({ status, agents, focus, threadInView, navigation, onRefresh }: TriageProps) {
  const { prefs, update } = useViewPrefs()
  const open = useOpenTab({ focus, threadInView, navigation, remembered: prefs?.triageTab })
  const selection = useSelection(open.opening)
  const queue = useQueue({ ...open, actions: status?.actionsToday, onLeft: selection.drop })
  const changed = async () => {
    onRefresh()
    await queue.refresh()
  }
  const report = useReport()
  const newestShown = (threadId: string) => queue.rows?.find((row) => row.threadId === threadId)?.lastMessageAt
  const runs = useHeaderRuns(report, changed)
  const offers = useOffers()
  const menu = useMailRowMenu({
    agents,
    selection: selection.ids,
    clearSelection: selection.replace,
    onChanged: changed,
    undoables: offers,
    newestShown,
  })
  const bulk = useBulk(selection, newestShown, report, changed, offers, menu)
  const screen = useRef<HTMLDivElement>(null)
  useSteadyRow(screen, '.triage-row')
  const choose = (tab: TriageTab) => {
    open.open(tab)
    update({ triageTab: tab })
  }

  const { tab } = open
  const { rows, counts } = queue
  const shown = rows?.length ?? 0
  const total = triageTotal(tab, counts)
  const hasBar = (selection.ids.size > 0 || bulk.offer !== null) && !menu.feedbackVisible
  return (
    <div ref={screen} className="triage" {...useDoubleClicks()}>
      <QueueHeader
        meta={rows ? metaOf(shown, total, tabNote(counts)) : 'loading'}
        unreviewed={status?.unreviewed ?? 0}
        isEmpty={shown === 0}
        runs={runs}
      />
      <QueueNotes queue={queue} isWhole={tab === 'all' && shown >= total} report={report} onChanged={changed} />
      {hasBar && <QueueBar {...{ selection, bulk }} />}
      <Tabs
        tabs={TRIAGE_TABS.map((id) => ({ id, label: TAB_LABEL[id], count: counts?.[id] ?? 0 }))}
        active={tab}
        note={KEYS}
        onSelect={choose}
      />
      {prefs && (
        <QueueList
          key={open.threadInView && open.opening} // whoever comes for a thread finds no other open over it
          {...{ queue, selection, bulk, menu }}
          threadInView={open.threadInView}
          drafterEnabled={isAgentOn(agents, 'drafter')}
          collapsed={prefs.triageCollapsed}
          onCollapse={(triageCollapsed) => update({ triageCollapsed })}
          onChanged={changed}
        />
      )}
      {prefs && tab && rows?.length === 0 && <Empty {...{ tab, status, runs, onRefresh }} />}
      {prefs && shown > 0 && <QueueFoot {...{ queue, shown, total, open }} />}
      {hasBar && <div className="triage__bar-room" />}
      {menu.overlays}
    </div>
  )
}

interface EmptyProps extends Pick<TriageProps, 'status' | 'onRefresh'> {
  readonly tab: TriageTab
  readonly runs: HeaderRuns
}

function Empty({ tab, status, runs, onRefresh }: EmptyProps) {
  // Mail comes in, and is judged or fails to be, before the frame reads again. Until then the queue would be called clear.
  usePolling(STATUS_MS, async () => {
    const news = await window.tolvane.storeStatus().catch(() => null) // the frame says why
    const isSame = news?.unreviewed === status?.unreviewed && news?.actionsToday.total === status?.actionsToday.total
    if (news && !isSame) onRefresh()
  })
  const { title, detail, canReview } = triageEmptyState(tab, status ?? UNKNOWN_STATUS)
  return (
    <EmptyState
      title={title}
      detail={detail}
      action={canReview && <ReviewButton unreviewed={status?.unreviewed ?? 0} runs={runs} />}
    />
  )
}

const STATUS_MS = 5000

/** A status that has not been read doesn't mean that there is no mailbox. */
const UNKNOWN_STATUS = { accountCount: 1, messageCount: 1, unreviewed: 0 }

function metaOf(shown: number, total: number, note: string | undefined): string {
  const line = `Showing ${shown.toLocaleString()} of ${total.toLocaleString()} · what expires first`
  return note ? `${line} · ${note}` : line
}

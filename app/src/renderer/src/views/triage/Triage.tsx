import { useMemo, useRef, useState } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { TriageRow } from '#shared/views/triage.ts'
import { EmptyState } from '../../components/EmptyState.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import type { MailRowTarget } from '../../mail-row/mail-menu.ts'
import { useMailRowMenu } from '../../mail-row/use-mail-row-menu.tsx'
import { useRowFocus } from '../../rows/use-row-focus.ts'
import { useViewPrefs } from '../../window/use-view-prefs.ts'
import { drawnSpine } from './drawn-spine.ts'
import { QueueBar } from './QueueBar.tsx'
import { QueueFoot } from './QueueFoot.tsx'
import { QueueHeader, ReviewButton } from './QueueHeader.tsx'
import { QueueNotes } from './QueueNotes.tsx'
import { QueueSpine } from './QueueSpine.tsx'
import { useQueue } from './queue/use-queue.ts'
import { Reader } from './Reader.tsx'
import type { QueueOfRow } from './row/queue-of-row.ts'
import { Now } from './row/timed-cells.tsx'
import { COLLAPSIBLE, type SpineNodeKey } from './spine.ts'
import { KEYS } from './triage-keys.ts'
import { TRIAGE_TABS, type TriageTab } from './triage-tabs.ts'
import { TAB_LABEL, tabNote, triageEmptyState, triageTotal } from './triage-words.ts'
import { useBulk } from './use-bulk.ts'
import { type HeaderRuns, useHeaderRuns } from './use-header-runs.ts'
import { useKeptRows } from './use-kept-rows.ts'
import { useOpenTab } from './use-open-tab.ts'
import { useReport } from './use-report.ts'
import { useSelection } from './use-selection.ts'
import { useSteadyRow } from './use-steady-row.ts'
import './Triage.css'

export interface TriageProps {
  readonly status: StoreStatus | undefined
  readonly agents: readonly AgentConfig[] | undefined
  /** The tab that was asked for; undefined leaves the choice to the view. */
  readonly focus: TriageTab | undefined
  /** Another number with each navigation: to ask for the same tab again opens it again. */
  readonly navigation: number
  readonly onRefresh: () => void
}

const HANDLED_SHOWN = 5
const MORE_HANDLED = 20

/** What needs the user, by when it does. Each row is worked by single keys. */
export function Triage({ status, agents, focus, navigation, onRefresh }: TriageProps) {
  const { prefs, update } = useViewPrefs()
  const open = useOpenTab(focus, navigation, prefs?.triageTab)
  const { tab } = open
  const selection = useSelection()
  const queue = useQueue({ ...open, actions: status?.actionsToday, onLeft: selection.drop })
  const { counts, now } = queue
  const { rows, keep } = useKeptRows(queue.rows)
  const changed = async () => {
    onRefresh()
    await queue.refresh()
  }
  const report = useReport()
  const bulk = useBulk(selection, report, changed)
  const runs = useHeaderRuns(report, changed)

  const newestShown = (threadId: string) => rows?.find((row) => row.threadId === threadId)?.lastMessageAt
  const menu = useMailRowMenu({
    agents,
    selection: selection.ids,
    clearSelection: selection.replace,
    onChanged: changed,
    newestShown,
  })

  const [handledShown, setHandledShown] = useState(HANDLED_SHOWN)
  const collapsed = prefs?.triageCollapsed
  const spine = useMemo(
    () => (rows && collapsed ? drawnSpine(rows, now, { collapsed, handledShown }) : []),
    [rows, now, collapsed, handledShown],
  )
  const toggleNode = (node: SpineNodeKey) => {
    const others = COLLAPSIBLE.filter((each) => (each === node) !== collapsed?.includes(each))
    update({ triageCollapsed: others })
  }

  // Held here, not by the row: the thread may leave the queue while the user answers it.
  const [read, setRead] = useState<TriageRow | null>(null)
  const threadIds = useMemo(() => spine.flatMap((node) => node.rows.map(({ threadId }) => threadId)), [spine])
  const rowFocus = useRowFocus(threadIds)
  const queueOfRow = useSteady<QueueOfRow>({
    ...rowFocus,
    keep,
    changed,
    toggleSelected: selection.toggle,
    openReader: setRead,
    openMenu: (item, at) => menu.openFor(menuTarget(item), at, () => setRead(item)),
    openChat: (item, at) => menu.chatFor(menuTarget(item), at),
    reversible: async (what, change) => bulk.offerUndo(what, await change()),
  })
  const screen = useRef<HTMLDivElement>(null)
  useSteadyRow(screen, '.triage-row')

  const total = triageTotal(tab, counts)
  const shown = queue.rows?.length ?? 0
  const unreviewed = status?.unreviewed ?? 0
  const hasBar = (selection.ids.size > 0 || bulk.offer !== null) && !menu.feedbackVisible
  return (
    <div ref={screen} className="triage" {...useDoubleClicks()}>
      <QueueHeader
        meta={queue.rows ? metaOf(shown, total, tabNote(counts)) : 'loading'}
        unreviewed={unreviewed}
        isEmpty={shown === 0}
        runs={runs}
      />
      <QueueNotes queue={queue} report={report} onChanged={changed} />
      {hasBar && <QueueBar {...{ selection, bulk, newestShown }} />}
      <Tabs
        tabs={TRIAGE_TABS.map((id) => ({ id, label: TAB_LABEL[id], count: counts?.[id] ?? 0 }))}
        active={tab}
        note={KEYS}
        onSelect={(chosen) => {
          open.open(chosen)
          selection.replace()
          update({ triageTab: chosen })
        }}
      />
      {tab && rows && collapsed && (
        <Now value={now}>
          {rows.length === 0 ? (
            <Empty tab={tab} status={status} runs={runs} />
          ) : (
            <QueueSpine
              {...{ spine, selected: selection.ids }}
              drafts={queue.drafts}
              readThread={read?.threadId}
              drafterEnabled={agents?.find(({ id }) => id === 'drafter')?.enabled !== false}
              queue={queueOfRow}
              onToggleNode={toggleNode}
              onMoreHandled={() => setHandledShown((last) => last + MORE_HANDLED)}
            />
          )}
          <QueueFoot {...{ queue, shown, total, open }} />
        </Now>
      )}
      {hasBar && <div className="triage__bar-room" />}
      {read && <Reader key={read.threadId} item={read} onClose={() => setRead(null)} onChanged={changed} />}
      {menu.overlays}
    </div>
  )
}

function Empty({
  tab,
  status,
  runs,
}: Pick<TriageProps, 'status'> & { readonly tab: TriageTab; readonly runs: HeaderRuns }) {
  const { title, detail, canReview } = triageEmptyState(tab, status ?? UNKNOWN_STATUS)
  return (
    <EmptyState
      title={title}
      detail={detail}
      action={canReview && <ReviewButton unreviewed={status?.unreviewed ?? 0} runs={runs} />}
    />
  )
}

/** A status that has not been read doesn't mean that there is no mailbox. */
const UNKNOWN_STATUS = { accountCount: 1, messageCount: 1, unreviewed: 0 }

function metaOf(shown: number, total: number, note: string | undefined): string {
  const line = `Showing ${shown.toLocaleString()} of ${total.toLocaleString()} · what expires first`
  return note ? `${line} · ${note}` : line
}

function menuTarget({ threadId, subject, actionId }: TriageRow): MailRowTarget {
  return { threadId, subject, markedUnread: false, hidden: false, undoableActionId: actionId }
}

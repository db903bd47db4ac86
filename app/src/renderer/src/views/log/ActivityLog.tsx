/*
 * Shows the journal and lets an entry be undone or judged. The entries come from useActivity and
 * go down through LogTable to the rows, which call back through one steady object. Undo can start
 * from a row, tracked by useAction, or from the menu, tracked by the menu itself; both end in
 * takeBack. That asks the bridge first and amends the loaded entry afterwards, so a failed call
 * leaves the row as it was.
 */
import { useMemo, useRef } from 'react'
import type { ActivityItem } from '#shared/views/activity.ts'
import type { StoreStatus } from '#shared/views/status.ts'
import type { Verdict } from '#shared/views/values.ts'
import { Button } from '../../components/Button.tsx'
import type { MenuAnchor } from '../../components/context-menu/menu-anchor.ts'
import { EmptyState } from '../../components/EmptyState.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useAction } from '../../hooks/use-action.ts'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useSteady } from '../../hooks/use-steady.ts'
import { useRowMenu } from '../../rows/row-menu/use-row-menu.tsx'
import { useRowFocus } from '../../rows/use-row-focus.ts'
import { useSteadyRow } from '../../rows/use-steady-row.ts'
import { buildActionMenu } from './action-menu.ts'
import { LogFoot } from './LogFoot.tsx'
import type { LogRowActions } from './LogRow.tsx'
import { LogTable } from './LogTable.tsx'
import { useActivity } from './use-activity.ts'
import '../../rows/steady-list.css'

export interface ActivityLogProps {
  readonly status: StoreStatus | undefined
  readonly onRefresh: () => void
}

/** The journal: what the agents and the user did, with a way back and a verdict where there can be one. */
export function ActivityLog({ status, onRefresh }: ActivityLogProps) {
  const today = status?.actionsToday
  const { entries, failure, requestActivityReload, loadOlder, amend } = useActivity(today?.total)
  const undoing = useAction<string>()
  const menu = useRowMenu({
    // Covers changes made through the menu: the log is loaded again and the owner is told, so the
    // menu's own actions need not call onRefresh.
    onChanged() {
      requestActivityReload()
      onRefresh()
    },
    label: 'Actions on this entry',
  })
  const takeBack = async (id: string) => {
    await window.tolvane.undoAction(id)
    // Reached just when the bridge call succeeded. The time is this page's clock, as the result of
    // the call isn't used.
    amend(id, { undoneAt: new Date().toISOString() })
  }
  const judge = async (id: string, verdict: Verdict) => {
    await window.tolvane.recordFeedback(id, verdict)
    amend(id, { verdict })
  }
  const undo = ({ id }: ActivityItem) =>
    undoing.run(id, async () => {
      await takeBack(id)
      onRefresh()
    })
  const openMenu = (entry: ActivityItem, at: MenuAnchor) => {
    const { id, summary } = entry
    const reported = (work: () => Promise<void>, text: string) =>
      menu.busyWhile(async () => {
        await work()
        menu.report(text)
      })
    const actions = {
      undo: () => reported(() => takeBack(id), `Reversed: ${summary}`),
      judge: (verdict: Verdict) => reported(() => judge(id, verdict), JUDGED[verdict]),
    }
    menu.open(at, buildActionMenu(entry, menu, actions))
  }

  const screen = useRef<HTMLDivElement>(null)
  useSteadyRow(screen, '.log-row')
  // The memo keeps the same array of ids until the entries change; before the first load it is
  // empty.
  const rowFocus = useRowFocus(useMemo(() => entries?.map(({ id }) => id) ?? [], [entries]))
  // undo and openMenu are made anew on each render, while LogTable and LogRow are memoised. Passed
  // on directly, they would redraw the whole list each time.
  const on = useSteady<LogRowActions>({ row: rowFocus.row, undo, openMenu })

  // A failed undo is shown before a failed load.
  const problem = undoing.failure || failure
  // Loads the log again and clears the undo failure, but doesn't repeat the undo. Without the
  // clearing, the old note would stay after a good load.
  const retry = () => {
    undoing.dropFailure()
    requestActivityReload()
  }
  return (
    <>
      <div ref={screen} className="steady-list" {...useDoubleClicks()}>
        <ViewHeader title="Activity log" meta={metaOf(today, entries) || (problem && 'could not load activity')} />
        {problem && (
          <ErrorNote stays>
            {problem} <Button onClick={retry}>Retry loading Activity</Button>
          </ErrorNote>
        )}
        {entries?.length === 0 && (
          <EmptyState
            title="Nothing has happened yet"
            detail="Every action an agent takes lands here, with a way to reverse it. Connect a mailbox and the first sync will be the first entry."
          />
        )}
        {entries && entries.length > 0 && (
          <>
            <LogTable entries={entries} undoing={undoing.running} on={on} />
            <LogFoot shown={entries.length} onLoadOlder={loadOlder} />
          </>
        )}
      </div>
      {menu.overlays}
    </>
  )
}

const JUDGED: Readonly<Record<Verdict, string>> = {
  good: 'Marked a good call — it feeds the agent’s accuracy',
  wrong: 'Marked wrong — the agent learns from this',
}

/** What was written today, and what of the list has been taken back, which may be older. */
function metaOf(today: StoreStatus['actionsToday'] | undefined, entries: readonly ActivityItem[] = []): string {
  // With 1 action today, none reversed, and 6 entries of which 1 is undone, this reads "1 action
  // today · 0 reversed · 6 on screen, 1 of those reversed". With neither part it is '', which lets
  // the header tell of a failed load.
  const clauses: string[] = []
  if (today) {
    const { total, reversed } = today
    clauses.push(
      `${total.toLocaleString()} action${total === 1 ? '' : 's'} today · ${reversed.toLocaleString()} reversed`,
    )
  }
  if (entries.length > 0) {
    const reversed = entries.filter(({ undoneAt }) => undoneAt).length
    clauses.push(`${entries.length.toLocaleString()} on screen, ${reversed || 'none'} of those reversed`)
  }
  return clauses.join(' · ')
}

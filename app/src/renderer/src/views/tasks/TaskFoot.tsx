import { Button } from '../../components/Button.tsx'
import '../../rows/list-end.css'
import { TAB_LABEL } from './task-tabs.ts'
import type { TaskList } from './use-task-list.ts'

/** Below a list that does not show all tasks of its tab. */
export function TaskFoot({ tab, rows = [], counts, loadMore }: TaskList) {
  const remaining = (counts?.[tab] ?? 0) - rows.length
  if (remaining <= 0) return null
  if (!loadMore) {
    return (
      <p className="pagination-limit-note">
        Showing the first 1,000 tasks in this group. Use the tabs to narrow the list.
      </p>
    )
  }
  return (
    <div className="load-more-row">
      {remaining.toLocaleString()} more in {tab === 'mine' ? TAB_LABEL.mine : tab}
      <Button onClick={loadMore}>Load more tasks</Button>
    </div>
  )
}

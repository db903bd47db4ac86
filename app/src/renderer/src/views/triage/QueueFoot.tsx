import { Button } from '../../components/Button.tsx'
import '../../rows/list-end.css'
import type { Queue } from './queue/use-queue.ts'
import { MAX_TRIAGE_LIMIT, type OpenTab, TRIAGE_PAGE_SIZE } from './use-open-tab.ts'

export interface QueueFootProps {
  readonly queue: Queue
  readonly shown: number
  readonly total: number
  readonly open: OpenTab
}

export function QueueFoot({ queue, shown, total, open: { limit, setLimit } }: QueueFootProps) {
  const hasMore = shown < total
  const loadMore = () => {
    const next = Math.min(limit + TRIAGE_PAGE_SIZE, total, MAX_TRIAGE_LIMIT)
    if (next === limit) queue.refresh()
    else setLimit(next)
  }
  return (
    <div aria-live="polite">
      <div className="load-more-row">
        Showing {shown.toLocaleString()} of {total.toLocaleString()}
        {hasMore && limit < MAX_TRIAGE_LIMIT && (
          <Button disabled={queue.isReading} focusableWhenDisabled onClick={loadMore}>
            {queue.isReading ? 'Loading…' : 'Load more'}
          </Button>
        )}
      </div>
      {hasMore && limit >= MAX_TRIAGE_LIMIT && (
        <p className="pagination-limit-note">Choose a category tab to narrow a queue larger than 1,000 threads.</p>
      )}
    </div>
  )
}

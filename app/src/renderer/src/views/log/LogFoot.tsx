/*
 * Ends the log with a button for older entries, a note that the limit is reached, or nothing.
 */
import { Button } from '../../components/Button.tsx'
import { useFocusReturn } from '../../rows/use-focus-return.ts'
import '../../rows/list-end.css'
import { MAX_ACTIVITY_LIMIT } from './use-activity.ts'

export interface LogFootProps {
  readonly shown: number
  readonly onLoadOlder: (() => void) | null
}

/** Below a log that may go on. */
export function LogFoot({ shown, onLoadOlder }: LogFootProps) {
  const newest = `Showing the newest ${shown.toLocaleString()}`
  if (onLoadOlder) return <OlderRow newest={newest} onLoad={onLoadOlder} />
  // With no way to load more and fewer entries than the limit, the log is taken to be shown whole.
  // At the limit or above it, the note tells that older history may exist.
  if (shown < MAX_ACTIVITY_LIMIT) return null
  return <p className="pagination-limit-note">{newest} actions. Older history, if any, remains stored locally.</p>
}

function OlderRow({ newest, onLoad }: { readonly newest: string; readonly onLoad: () => void }) {
  return (
    <div ref={useFocusReturn()} className="load-more-row">
      <Button onClick={onLoad}>Load older activity</Button>
      {newest}
    </div>
  )
}

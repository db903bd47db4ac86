import { AgentRecovery } from '../../agents/AgentRecovery.tsx'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { Notice } from '../../components/notes/Notice.tsx'
import type { Queue } from './queue/use-queue.ts'
import { strandedDrafts } from './triage-words.ts'
import type { Report } from './use-report.ts'

export interface QueueNotesProps {
  readonly queue: Queue
  /** A thread that has no row now has none on any tab, nor further down. */
  readonly isWhole: boolean
  readonly report: Report
  readonly onChanged: () => void
}

/** Whose failures keep threads out of the queue, or without a reply. */
const AGENTS = ['reviewer', 'drafter', 'sorter']

export function QueueNotes({ queue, isWhole, report, onChanged }: QueueNotesProps) {
  const stranded = isWhole ? strandedIn(queue) : 0
  return (
    <>
      {report.error && <ErrorNote>{report.error}</ErrorNote>}
      {queue.failure && (
        <ErrorNote>
          Could not refresh this queue: {queue.failure}
          <Button onClick={() => queue.refresh()}>Retry</Button>
        </ErrorNote>
      )}
      <AgentRecovery agents={AGENTS} onChanged={onChanged} compact />
      {report.notice && <Notice>{report.notice}</Notice>}
      {stranded > 0 && <Notice>{strandedDrafts(stranded)}</Notice>}
    </>
  )
}

/** How many threads have a draft that nobody comes upon here. */
function strandedIn({ rows, drafts }: Queue): number {
  if (!rows) return 0
  return new Set(drafts.keys()).difference(new Set(rows.map(({ threadId }) => threadId))).size
}

import { DraftingStatus } from '../../../agents/DraftingStatus.tsx'
import type { Reply } from './use-reply.ts'

export interface DraftingStripProps {
  readonly reply: Reply
  readonly isWriting: boolean
}

/** How the reply comes on, over the row's actions: nothing moves while somebody aims at the next row. */
export function DraftingStrip({ reply: { startedAt, result, dismiss }, isWriting }: DraftingStripProps) {
  if (isWriting) {
    return (
      <div className="triage-strip">
        <DraftingStatus state="working" startedAt={startedAt} compact />
      </div>
    )
  }
  if (!result) return null
  return (
    <div className="triage-strip">
      <DraftingStatus {...result} compact />
      <button type="button" className="triage-more" aria-label="Dismiss drafting status" onClick={dismiss}>
        ×
      </button>
    </div>
  )
}

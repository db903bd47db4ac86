import { DraftingStatus } from '../../../agents/DraftingStatus.tsx'
import type { Reply } from './use-reply.ts'

/** How the reply comes on, over the row's actions: nothing moves while somebody aims at the next row. */
export function DraftingStrip({ reply: { startedAt, result, dismiss } }: { readonly reply: Reply }) {
  return (
    <div className="triage-strip">
      {result ? (
        <>
          <DraftingStatus {...result} compact />
          <button type="button" className="triage-more" aria-label="Dismiss drafting status" onClick={dismiss}>
            ×
          </button>
        </>
      ) : (
        <DraftingStatus state="working" startedAt={startedAt} compact />
      )}
    </div>
  )
}

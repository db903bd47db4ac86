import type { Mentionable } from '../conversation/mentions.ts'
import './SourceTrace.css'

/** The threads that a question brought in. */
export function SourceTrace({ refs }: { readonly refs: readonly Mentionable[] }) {
  if (refs.length === 0) return null
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="source-trace" role="group" aria-label="Sources read for this command">
      <span>Sources</span>
      {refs.map(({ threadId, subject }) => (
        <span key={threadId} className="source-trace__thread selectable" title={threadId} dir="auto">
          {subject}
        </span>
      ))}
    </div>
  )
}

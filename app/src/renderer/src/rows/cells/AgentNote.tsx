import './AgentNote.css'

export interface AgentNoteProps {
  readonly facts: readonly string[]
  /** On a line with other things. */
  readonly inline?: boolean
}

/** What the agents have done with the thread so far. */
export function AgentNote({ facts, inline = false }: AgentNoteProps) {
  if (facts.length === 0) return null
  const Element = inline ? 'span' : 'p'
  return <Element className="agent-note">{facts.join(' · ')}</Element>
}

/*
 * Draws one stored turn, either as a question or as an answer with its prose or failure, its
 * proposals and its tools. Question is exported as well, because the log shows the question being
 * asked before it is stored as a turn.
 */
import { Button } from '../../components/Button.tsx'
import type { ChatDraft } from '../conversation/chat-draft.ts'
import { Proposals, type ProposalsProps } from '../proposals/Proposals.tsx'
import { ChatProse } from './ChatProse.tsx'
import { ChatTurnIdentity } from './ChatTurnIdentity.tsx'
import { Failure } from './Failure.tsx'
import { ResponseTools } from './ResponseTools.tsx'
import { SourceTrace } from './SourceTrace.tsx'
import './Turn.css'

/**
 * Extends the props of Proposals, so that everything but onRetry can be handed on whole to the
 * parts of an answer.
 */
export interface TurnProps extends ProposalsProps {
  /** Puts the question of a failed answer back into the box. Absent where none came before it. */
  readonly onRetry?: () => void
}

/** One stored question or answer. */
export function Turn({ onRetry, ...answer }: TurnProps) {
  // The rest object stays together because Proposals and ResponseTools take it by spread.
  // Proposals are drawn for a failed answer too, but the tools are not: there is no answer to copy
  // or judge.
  const { turn, busy } = answer
  if (turn.role === 'user') return <Question body={turn.body} refs={turn.referenceThreads} />
  return (
    <article className="chat-answer">
      <ChatTurnIdentity speaker="agent" />
      {turn.error === undefined ? (
        <ChatProse text={turn.body} />
      ) : (
        <Failure sentence={turn.error}>
          {onRetry && (
            <Button disabled={busy} onClick={onRetry}>
              Edit and retry
            </Button>
          )}
        </Failure>
      )}
      <Proposals {...answer} />
      {turn.error === undefined && <ResponseTools {...answer} />}
    </article>
  )
}

/** What the user asked, as it was written. */
export function Question({ body, refs }: ChatDraft) {
  return (
    <article className="chat-question">
      <ChatTurnIdentity speaker="user" />
      <p className="selectable" dir="auto">
        {body}
      </p>
      <SourceTrace refs={refs} />
    </article>
  )
}

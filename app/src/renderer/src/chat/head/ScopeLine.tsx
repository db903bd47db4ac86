/*
 * Draws a folded account of what a conversation works from: one short line while closed, and what
 * is read, proposed and returned once opened. The details come from chatScope, while the short
 * line is chosen here from the ids in the scope and the number of threads attached to the current
 * draft.
 */
import { plural } from '../../components/plural.ts'
import { useChatDraft } from '../conversation/chat-draft.ts'
import { type ChatScope, chatScope, conversationKey } from '../conversation/chat-scope.ts'
import './chat-fold.css'
import './ScopeLine.css'

/** What Vesk knows of in this conversation, and what it can do there. */
export function ScopeLine({ scope }: { readonly scope: ChatScope }) {
  const { refs } = useChatDraft(conversationKey(scope))
  const { reads, actions, returns } = chatScope(scope)
  return (
    <details className="chat-fold scope-line">
      <summary>
        <span>Context</span> {inShort(scope, refs.length)}
      </summary>
      <dl className="selectable">
        <dt>Reads</dt>
        <dd>{reads}.</dd>
        <dt>Can propose</dt>
        <dd>{actions}.</dd>
        <dt>Returns</dt>
        <dd>{returns}.</dd>
      </dl>
      <p>Nothing changes until you accept an action. Sending remains a separate confirmation.</p>
    </details>
  )
}

/**
 * The task is tested first, so a scope with both ids speaks of the task and its linked email. The
 * count matters only when there is neither: 0 gives the hint to add email, 2 gives 'Memory + ' and
 * the plural of 'email thread'.
 */
function inShort({ threadId, taskId }: ChatScope, attached: number): string {
  if (taskId !== undefined) return threadId === null ? 'Task & notes' : 'Task, linked email & notes'
  if (threadId !== null) return 'This email thread & memory'
  return attached === 0 ? 'Memory · add email for more context' : `Memory + ${plural(attached, 'email thread')}`
}

/*
 * Turns stored chat turns into what the windows show. Verdicts, subjects and undos are looked up
 * at the time of asking, so a conversation shows what happened to its answers after they were
 * written.
 */
import type { ChatTurn } from '@tolvane/core/repos/agents/chat.ts'
import type { ChatProposal } from '@tolvane/core/repos/agents/chat-proposal.ts'
import type { ChatProposalView, ChatTurnView } from '#shared/views/chat.ts'
import type { Services } from '../boot.ts'

type Sources = Pick<Services, 'journal' | 'mail' | 'triage'>

/** With the names of the threads, and with what the user made of each turn since. */
export function toChatTurns({ journal, mail, triage }: Sources, turns: readonly ChatTurn[]): ChatTurnView[] {
  // A turn without an action adds an empty list, which flatMap drops, so only real ids are asked
  // for.
  const verdicts = triage.verdicts(turns.flatMap(({ actionId }) => actionId ?? []))
  const subjects = new Map<string, string>()
  const subjectOf = (threadId: string) => {
    // A thread that has no subject to show goes by its id. The map lasts for one call and keeps
    // that fallback too, so a thread named in many turns is looked up once.
    const subject = subjects.get(threadId) ?? mail.threadSubject(threadId) ?? threadId
    subjects.set(threadId, subject)
    return subject
  }
  // Undoing leaves the state of a proposal at applied, so whether it still holds must come from
  // the journal.
  const toProposal = (proposal: ChatProposal): ChatProposalView => {
    const { actionId, targetThreadId } = proposal
    return {
      ...toPlainProposal(proposal),
      targetSubject: targetThreadId === null ? undefined : subjectOf(targetThreadId),
      undone: actionId !== null && typeof journal.get(actionId)?.undone_at === 'string',
    }
  }
  return turns.map(({ id, role, body, refs, actionId, error, createdAt, proposals }) => ({
    id,
    role,
    body,
    refs,
    referenceThreads: refs.map((threadId) => ({ threadId, subject: subjectOf(threadId) })),
    actionId: actionId ?? undefined,
    error: error ?? undefined,
    createdAt,
    proposals: proposals.map(toProposal),
    verdict: actionId === null ? undefined : verdicts.get(actionId),
  }))
}

/**
 * The fields that need no lookup. The two left out depend on the mail and the journal, and
 * toProposal adds them.
 */
function toPlainProposal(proposal: ChatProposal): Omit<ChatProposalView, 'targetSubject' | 'undone'> {
  const { id, kind, label, args, state, targetThreadId, result, changed, actionId } = proposal
  return {
    id,
    kind,
    label,
    args,
    state,
    targetThreadId: targetThreadId ?? undefined,
    result: result ?? undefined,
    changed: changed ?? undefined,
    actionId: actionId ?? undefined,
  }
}

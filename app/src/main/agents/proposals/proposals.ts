import { threadMessageRevisionIsCurrent } from '@tolvane/agents/thread/thread-revision.ts'
import { NEEDS_TASK, NEEDS_THREAD, PROPOSAL_KINDS, type ProposalKind } from '@tolvane/agents/vesk/proposal-kinds.ts'
import type { Db } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { ChatRepo, type ResolvedProposal } from '@tolvane/core/repos/agents/chat.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { isRecord, parseStored } from '@tolvane/core/stored-json.ts'
import type { ProposalOutcome } from '#shared/views/chat.ts'
import { AgentLock } from '../agent-lock.ts'
import type { AgentRunner } from '../agent-runner.ts'
import { type Change, HAND_OFFS, type HandOff, refuse, VERBS } from './proposal-verbs.ts'

export interface ProposalsOptions {
  readonly db: Db
  readonly journal: Journal
  readonly runner: AgentRunner
}

interface Offer extends ResolvedProposal {
  readonly kind: ProposalKind
  /** The thread or the task that it would change, or empty. */
  readonly targetId: string
}

/**
 * The changes that Vesk offers. Nothing that is said in a conversation changes anything before the user accepts it here,
 * and what they name is the stored offer: no text of a model comes this way.
 */
export class Proposals {
  readonly #options: ProposalsOptions
  readonly #chat: ChatRepo
  readonly #tasks: TaskRepo
  /** By the id of the proposal. */
  readonly #applying = new AgentLock<string>()

  constructor(options: ProposalsOptions) {
    this.#options = options
    this.#chat = new ChatRepo(options.db)
    this.#tasks = new TaskRepo(options.db)
  }

  /** What is refused, or fails, stays on offer. */
  apply(proposalId: string): Promise<ProposalOutcome> {
    const alreadyRunning = () => refusal('That action is already running.')
    return this.#applying.run(proposalId, alreadyRunning, async () => {
      try {
        return await this.#apply(this.#offer(proposalId))
      } catch (error) {
        return refusal(failureText(error))
      }
    })
  }

  /** One that is being applied can't be declined any more: its result and its undo would be lost. */
  decline(proposalId: string): void {
    if (this.#applying.held(proposalId)) return
    if (this.#chat.proposal(proposalId)?.proposal.state !== 'offered') return
    this.#chat.setProposalState(proposalId, 'declined')
  }

  /**
   * Takes back a change by `undo`. An answer that had offered it goes on offering the rest for the task as it then is, unless
   * somebody else has changed the task since.
   */
  async takeBack(actionId: string, undo: () => Promise<void>): Promise<void> {
    const { target_id: targetId = '', payload = '' } = this.#options.journal.get(actionId) ?? {}
    const before = this.#tasks.revision(targetId) // null unless it is a task
    await undo()
    const after = before && this.#tasks.revision(targetId)
    const recorded = parseStored(payload)
    const answer = after && isRecord(recorded) ? this.#chat.turn(String(recorded.fromChat)) : null
    const isCurrent = answer?.proposals.some(
      ({ state, taskRevision }) => state === 'offered' && taskRevision === before,
    )
    if (answer && after && isCurrent) this.#chat.refreshOfferedTaskRevision(answer.id, after)
  }

  #offer(proposalId: string): Offer {
    const found = this.#chat.proposal(proposalId) ?? refuse('That suggestion is no longer here.')
    const { state } = found.proposal
    if (state === 'applied') refuse('You have already taken this one.')
    if (state === 'declined') refuse('You turned this one down.')
    const kind = PROPOSAL_KINDS.find((known) => known === found.proposal.kind)
    if (!kind) refuse('TolvaneMail has no way to do that.')
    return { ...found, kind, targetId: targetOf(kind, found) }
  }

  /** `argsFor` has read the arguments of the kind before they were stored. */
  async #apply(offer: Offer): Promise<ProposalOutcome> {
    const { db, journal, runner } = this.#options
    const { kind, targetId, messageId } = offer
    const args = offer.proposal.args as never
    if (isHandOff(kind)) {
      this.#mustBeCurrent(offer)
      return this.#settle(offer, await HAND_OFFS[kind](runner, targetId, args))
    }
    const deps = { db, journal, agent: 'vesk', fromChat: messageId } as const
    return db.transaction(() => {
      this.#mustBeCurrent(offer)
      return this.#settle(offer, VERBS[kind](deps, targetId, args))
    })()
  }

  /** What Vesk offered for other mail, or for the task as it was, may now be the wrong thing to do. */
  #mustBeCurrent({ kind, targetId, proposal: { sourceRevisions, taskRevision } }: Offer): void {
    if (NEEDS_THREAD.has(kind) && sourceRevisions.length === 0) {
      refuse('This suggestion predates source checks. Ask Vesk to make it again.')
    }
    for (const { threadId, revision } of sourceRevisions) {
      if (threadMessageRevisionIsCurrent(this.#options.db, threadId, revision)) continue
      refuse('One of the source emails changed after this suggestion was made. Ask Vesk again before applying it.')
    }
    if (!NEEDS_TASK.has(kind)) return
    if (taskRevision === null) refuse('This suggestion predates task checks. Ask Vesk to make it again.')
    if (!this.#tasks.revisionIsCurrent(targetId, taskRevision)) {
      refuse('This task changed after this suggestion was made. Ask Vesk again before applying it.')
    }
  }

  #settle({ kind, targetId, messageId, proposal }: Offer, { changed, summary, actionId }: Change): ProposalOutcome {
    const taskRevision = NEEDS_TASK.has(kind) ? this.#tasks.revision(targetId) : null
    if (taskRevision) this.#chat.refreshOfferedTaskRevision(messageId, taskRevision)
    this.#chat.setProposalState(proposal.id, 'applied', actionId, { summary, changed })
    return { applied: changed, summary, actionId }
  }
}

function targetOf(kind: ProposalKind, { threadId, taskId }: ResolvedProposal): string {
  if (NEEDS_THREAD.has(kind)) return threadId ?? refuse('That needs a thread, and this conversation is not about one.')
  if (NEEDS_TASK.has(kind)) return taskId ?? refuse('That needs a task, and this conversation is not about one.')
  return ''
}

function isHandOff(kind: ProposalKind): kind is HandOff {
  return kind in HAND_OFFS
}

function refusal(sentence: string): ProposalOutcome {
  return { applied: false, summary: sentence, error: sentence }
}

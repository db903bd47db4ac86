import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import { parseStored } from '../../stored-json.ts'
import {
  type ChatProposal,
  type ChatProposalRow,
  type OwnArgs,
  type ProposalState,
  parseArgs,
  type SourceRevision,
  toProposal,
  withOwnArgs,
} from './chat-proposal.ts'

/** One question or answer. */
export interface ChatTurn {
  readonly id: string
  readonly threadId: string | null
  readonly taskId: string | null
  readonly role: ChatRole
  /** Empty when the answer failed. */
  readonly body: string
  /** The threads that a question mentions. */
  readonly refs: readonly string[]
  readonly actionId: string | null
  /** Why there is no answer. */
  readonly error: string | null
  readonly createdAt: string
  readonly proposals: readonly ChatProposal[]
}

export type ChatRole = 'user' | 'agent'

export interface NewChatTurn {
  readonly threadId: string | null
  readonly taskId?: string | null
  readonly role: ChatRole
  readonly body: string
  readonly refs?: readonly string[]
  readonly actionId?: string
  readonly error?: string
}

export interface NewChatProposal {
  readonly kind: string
  readonly label: string
  readonly args: Readonly<Record<string, unknown>>
  readonly targetThreadId?: string
  readonly sourceRevisions?: readonly SourceRevision[]
  readonly taskRevision?: string
}

export interface ChatSummary {
  readonly threadId: string | null
  readonly taskId: string | null
  readonly subject: string | null
  readonly turns: number
  readonly lastAt: string
  /** How many proposals the user has not decided on. */
  readonly offered: number
}

/** A proposal and what its answer was about. */
export interface ResolvedProposal {
  readonly proposal: ChatProposal
  /** The answer that made it. */
  readonly messageId: string
  readonly threadId: string | null
  readonly taskId: string | null
}

type StoredArgs = Pick<ChatProposalRow, 'id' | 'args'>

interface ChatTurnRow {
  readonly id: string
  readonly thread_id: string | null
  readonly task_id: string | null
  readonly role: ChatRole
  readonly body: string
  readonly refs: string
  readonly action_id: string | null
  readonly error: string | null
  readonly created_at: string
}

/**
 * The conversations with Vesk, and the changes that its answers propose. A conversation is about a thread, about a task
 * (with the task's thread), or about neither.
 */
export class ChatRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** The newest turns of one conversation, the oldest of them first. */
  history(threadId: string | null, limit = 60, taskId: string | null = null): ChatTurn[] {
    const newest = this.#db.prepare<[string | null, string | null, number], ChatTurnRow>(`
      SELECT * FROM chat_message
       WHERE thread_id IS ? AND task_id IS ?
       ORDER BY created_at DESC, rowid DESC
       LIMIT ?
    `)
    return this.#withProposals(newest.all(threadId, taskId, limit).reverse())
  }

  turn(turnId: string): ChatTurn | null {
    const turn = this.#db.prepare<[string], ChatTurnRow>('SELECT * FROM chat_message WHERE id = ?')
    return this.#withProposals(turn.all(turnId))[0] ?? null
  }

  append({ threadId, taskId, role, body, refs = [], actionId, error }: NewChatTurn): string {
    const id = randomUUID()
    const insert = this.#db.prepare(`
      INSERT INTO chat_message (id, thread_id, task_id, role, body, refs, action_id, error, created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)
    `)
    const now = new Date().toISOString()
    insert.run(id, threadId, taskId ?? null, role, body, JSON.stringify(refs), actionId ?? null, error ?? null, now)
    return id
  }

  /** The journal entry can only be written after the answer that it names. */
  setTurnAction(turnId: string, actionId: string): void {
    this.#db.prepare('UPDATE chat_message SET action_id = ? WHERE id = ?').run(actionId, turnId)
  }

  /** Its proposals go with it. */
  deleteTurn(turnId: string): void {
    this.#db.prepare('DELETE FROM chat_message WHERE id = ?').run(turnId)
  }

  /** Returns the new ids, in the order of the proposals. */
  attachProposals(turnId: string, proposals: readonly NewChatProposal[]): string[] {
    const insert = this.#db.prepare(`
      INSERT INTO chat_proposal (id, message_id, kind, label, args, position, created_at)
      VALUES (?, ?, ?, ?, ?, ?, ?)
    `)
    const now = new Date().toISOString()
    return this.#db.transaction(() =>
      proposals.map((proposal, position) => {
        const id = randomUUID()
        const args = withOwnArgs(proposal.args, {
          __tolvane_target_thread_id: proposal.targetThreadId,
          __tolvane_source_revisions: proposal.sourceRevisions,
          __tolvane_task_revision: proposal.taskRevision,
        })
        insert.run(id, turnId, proposal.kind, proposal.label, args, position, now)
        return id
      }),
    )()
  }

  /**
   * A proposal with what it is about. In a conversation about nothing, the thread is the one that the question before the
   * answer mentions, if it mentions just one.
   */
  proposal(proposalId: string): ResolvedProposal | null {
    const find = this.#db.prepare<
      [string],
      ChatProposalRow & { thread_id: string | null; task_id: string | null; question_refs: string | null }
    >(`
      SELECT proposal.*, answer.thread_id, answer.task_id,
             (SELECT question.refs FROM chat_message AS question
               WHERE question.role = 'user' AND question.rowid < answer.rowid
                 AND question.thread_id IS answer.thread_id AND question.task_id IS answer.task_id
               ORDER BY question.rowid DESC
               LIMIT 1) AS question_refs
        FROM chat_proposal AS proposal JOIN chat_message AS answer ON answer.id = proposal.message_id
       WHERE proposal.id = ?
    `)
    const row = find.get(proposalId)
    if (!row) return null
    const proposal = toProposal(row)
    const mentioned = parseRefs(row.question_refs ?? '[]')
    const threadId = proposal.targetThreadId ?? row.thread_id ?? (mentioned.length === 1 ? mentioned[0] : null)
    return { proposal, messageId: row.message_id, threadId, taskId: row.task_id }
  }

  setProposalState(
    proposalId: string,
    state: ProposalState,
    actionId?: string,
    result?: { readonly summary: string; readonly changed: boolean },
  ): void {
    const stored = this.#db.prepare<[string], StoredArgs>('SELECT id, args FROM chat_proposal WHERE id = ?')
    const settle = this.#db.prepare('UPDATE chat_proposal SET state = ?, action_id = ? WHERE id = ?')
    this.#db.transaction(() => {
      if (result) {
        const { summary, changed } = result
        this.#addOwnArgs(stored.all(proposalId), {
          __tolvane_result_summary: summary,
          __tolvane_result_changed: changed,
        })
      }
      settle.run(state, actionId ?? null, proposalId)
    })()
  }

  /**
   * Call it when a proposal of the answer has changed the task: the answer's other proposals know of that change. Left
   * behind, they would be refused as if somebody else had made it.
   */
  refreshOfferedTaskRevision(turnId: string, taskRevision: string): void {
    const offered = this.#db.prepare<[string], StoredArgs>(
      `SELECT id, args FROM chat_proposal WHERE message_id = ? AND state = 'offered'`,
    )
    this.#db.transaction(() => {
      this.#addOwnArgs(offered.all(turnId), { __tolvane_task_revision: taskRevision })
    })()
  }

  /** The latest first. */
  conversations(limit = 12): ChatSummary[] {
    const conversations = this.#db.prepare<[number], ChatSummary>(`
      SELECT turn.thread_id AS threadId, turn.task_id AS taskId, coalesce(task.title, thread.subject) AS subject,
             count(*) AS turns, max(turn.created_at) AS lastAt,
             sum((SELECT count(*) FROM chat_proposal WHERE message_id = turn.id AND state = 'offered')) AS offered
        FROM chat_message AS turn
        LEFT JOIN task ON task.id = turn.task_id
        LEFT JOIN thread ON thread.id = turn.thread_id
       GROUP BY turn.thread_id, turn.task_id
       ORDER BY lastAt DESC, max(turn.rowid) DESC
       LIMIT ?
    `)
    return conversations.all(limit)
  }

  #addOwnArgs(proposals: readonly StoredArgs[], own: OwnArgs): void {
    const write = this.#db.prepare('UPDATE chat_proposal SET args = ? WHERE id = ?')
    for (const { id, args } of proposals) write.run(withOwnArgs(parseArgs(args), own), id)
  }

  #withProposals(turns: readonly ChatTurnRow[]): ChatTurn[] {
    const ofTurns = this.#db.prepare<[string], ChatProposalRow>(`
      SELECT * FROM chat_proposal
       WHERE message_id IN (SELECT value FROM json_each(?))
       ORDER BY position, created_at, rowid
    `)
    const proposals = Map.groupBy(ofTurns.all(JSON.stringify(turns.map(({ id }) => id))), (row) => row.message_id)
    return turns.map((turn) => ({
      id: turn.id,
      threadId: turn.thread_id,
      taskId: turn.task_id,
      role: turn.role,
      body: turn.body,
      refs: parseRefs(turn.refs),
      actionId: turn.action_id,
      error: turn.error,
      createdAt: turn.created_at,
      proposals: (proposals.get(turn.id) ?? []).map(toProposal),
    }))
  }
}

function parseRefs(json: string): string[] {
  const stored = parseStored(json)
  return Array.isArray(stored) ? stored.filter((ref) => typeof ref === 'string') : []
}

import { isRecord, parseStored } from '../../stored-json.ts'

export type ProposalState = 'offered' | 'applied' | 'declined'

/** A change that an answer suggests. The user applies or declines it. */
export interface ChatProposal {
  readonly id: string
  readonly kind: string
  readonly label: string
  /** The model's arguments. */
  readonly args: Readonly<Record<string, unknown>>
  readonly state: ProposalState
  /** The journal entry of the change, by which it can be undone. */
  readonly actionId: string | null
  readonly targetThreadId: string | null
  /** What came of applying it, in one sentence. */
  readonly result: string | null
  /** False when all was already as proposed. */
  readonly changed: boolean | null
  /** Every thread that the answer read, as it was then. */
  readonly sourceRevisions: readonly SourceRevision[]
  readonly taskRevision: string | null
}

export interface SourceRevision {
  readonly threadId: string
  readonly revision: string
}

export interface ChatProposalRow {
  readonly id: string
  readonly message_id: string
  readonly kind: string
  readonly label: string
  readonly args: string
  readonly state: ProposalState
  readonly action_id: string | null
}

/** What we know of a proposal ourselves. It is stored among the model's arguments, under names that no model writes. */
export interface OwnArgs {
  readonly __tolvane_target_thread_id?: string
  readonly __tolvane_source_revisions?: readonly SourceRevision[]
  readonly __tolvane_task_revision?: string
  readonly __tolvane_result_summary?: string
  readonly __tolvane_result_changed?: boolean
}

/** The stored arguments with what we know now. */
export function withOwnArgs(args: Readonly<Record<string, unknown>>, own: OwnArgs): string {
  return JSON.stringify({ ...args, ...own })
}

/** The stored arguments, our own among them. */
export function parseArgs(json: string): Record<string, unknown> {
  const stored = parseStored(json)
  return isRecord(stored) ? stored : {}
}

export function toProposal(row: ChatProposalRow): ChatProposal {
  const {
    __tolvane_target_thread_id: targetThreadId,
    __tolvane_source_revisions: sourceRevisions,
    __tolvane_task_revision: taskRevision,
    __tolvane_result_summary: result,
    __tolvane_result_changed: changed,
    ...args
  } = parseArgs(row.args)
  return {
    id: row.id,
    kind: row.kind,
    label: row.label,
    args,
    state: row.state,
    actionId: row.action_id,
    targetThreadId: textOrNull(targetThreadId),
    result: textOrNull(result),
    changed: typeof changed === 'boolean' ? changed : null,
    sourceRevisions: parseSourceRevisions(sourceRevisions),
    taskRevision: textOrNull(taskRevision),
  }
}

function parseSourceRevisions(stored: unknown): SourceRevision[] {
  if (!Array.isArray(stored)) return []
  return stored
    .filter(isRecord)
    .flatMap(({ threadId, revision }) =>
      typeof threadId === 'string' && typeof revision === 'string' ? [{ threadId, revision }] : [],
    )
}

function textOrNull(value: unknown): string | null {
  return typeof value === 'string' ? value : null
}

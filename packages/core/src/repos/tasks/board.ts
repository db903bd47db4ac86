import { DEADLINE_END_SQL } from '../../days.ts'
import type { Db } from '../../db/store.ts'
import { lastUndoable } from '../agents/last-undoable.ts'
import { LIVE_DRAFT, NEWEST_LIVE_DRAFT } from '../compose/draft-item.ts'
import type { MailRoute } from '../mail/mail-route.ts'
import { latestParty } from '../mail/newest-message.ts'

/** A thread stands in one column at most. Completed ones are closed, whatever else they are. */
export type BoardStage = 'needs_decision' | 'drafted' | 'waiting' | 'closed'

export interface BoardColumn {
  readonly stage: BoardStage
  readonly title: string
  /** Of the whole column, not of this page. */
  readonly count: number
  readonly cards: readonly BoardCard[]
  /** Why the column is empty. */
  readonly unavailable?: string
}

export interface BoardCard {
  readonly threadId: string
  readonly stage: BoardStage
  readonly title: string
  /** Who wrote last. */
  readonly party: string | null
  readonly detail: string | null
  readonly amountCents: number | null
  /** The deadline, as the agent wrote it down, or else the time of the last message. */
  readonly at: string | null
  readonly isDeadline: boolean
  /** So that nobody closes what has come in since. */
  readonly lastMessageAt: string | null
  readonly safety: boolean
  /** What the user or an agent did last to the thread and can be undone. */
  readonly actionId: string | null
}

interface StoredCard {
  readonly threadId: string
  readonly subject: string | null
  readonly party: string | null
  readonly lastMessageAt: string | null
  readonly detail: string | null
  readonly amountCents: number | null
  readonly deadlineAt: string | null
  readonly safety: number
  readonly actionId: string | null
}

/** How a column is read: all its threads are counted and sorted, and only those on the page looked up for their cards. */
interface ColumnQuery {
  readonly title: string
  readonly threads: string
  /** What names one of them, */
  readonly key: string
  /** and where it is looked up by that name. */
  readonly cards: string
  /** What a card says. */
  readonly card: string
  /** Of the threads, and again of their cards. */
  readonly order: string
}

const ON_ROUTE = `
  (@branch IS NULL OR @branch = (SELECT branch FROM thread AS whole WHERE whole.id = thread.id))
  AND (@vendor IS NULL OR @vendor = (SELECT vendor FROM thread AS whole WHERE whole.id = thread.id))`

const ON_THE_BOARD = `thread.message_count > 0 AND thread.hidden_at IS NULL AND ${ON_ROUTE}`

const IN_CATEGORY = `
  FROM speed_triage AS thread
 WHERE attention = 1 AND category = @stage AND is_shown = 1 AND ${ON_ROUTE}`

const CLASSIFIED: Omit<ColumnQuery, 'title'> = {
  threads: `${IN_CATEGORY} AND ${NEWEST_LIVE_DRAFT} IS NULL`,
  key: 'classification_id',
  cards: 'FROM classification JOIN thread ON thread.id = classification.thread_id WHERE classification.id',
  card: `classification.reasoning AS detail, ${amount('decided_at IS NULL')} AS amountCents,
         classification.deadline_at AS deadlineAt, classification.safety,
         ${lastUndoable('thread.id', 'classification.action_id')} AS actionId`,
  order: `safety DESC, ${DEADLINE_END_SQL} NULLS LAST, urgency_score DESC, thread.last_message_at DESC, thread.id DESC`,
}

const COLUMNS: Readonly<Record<BoardStage, ColumnQuery>> = {
  needs_decision: { title: 'Needs decision', ...CLASSIFIED },
  drafted: {
    title: 'Drafted, awaiting approval',
    threads: `
      FROM draft JOIN thread ON thread.id = draft.thread_id
     WHERE ${LIVE_DRAFT} AND draft.rowid = ${NEWEST_LIVE_DRAFT}
       AND thread.status <> 'completed' AND ${ON_THE_BOARD}`,
    key: 'draft.rowid',
    cards: 'FROM draft JOIN thread ON thread.id = draft.thread_id WHERE draft.rowid',
    card: `draft.intent AS detail, NULL AS amountCents, NULL AS deadlineAt, 0 AS safety,
           ${lastUndoable('thread.id', 'draft.action_id')} AS actionId`,
    order: `draft.created_at DESC, draft.rowid DESC`,
  },
  waiting: { title: 'Waiting on others', ...CLASSIFIED },
  closed: {
    title: 'Closed this week',
    threads: `
      FROM thread
     WHERE thread.status = 'completed' AND thread.last_message_at >= @weekAgo AND ${ON_THE_BOARD}`,
    key: 'thread.id',
    cards: `
      FROM thread
      LEFT JOIN classification ON classification.thread_id = thread.id AND classification.superseded_by IS NULL
     WHERE thread.id`,
    card: `classification.reasoning AS detail, ${amount('true')} AS amountCents,
           classification.deadline_at AS deadlineAt, classification.safety, classification.action_id AS actionId`,
    order: `thread.last_message_at DESC, thread.id DESC`,
  },
}

const STAGES = Object.keys(COLUMNS) as BoardStage[]

const WEEK_MS = 604_800_000

interface BoardFilter {
  readonly branch: string | null
  readonly vendor: string | null
  readonly weekAgo: string
}

/** The threads by what they wait for. The Board keeps nothing itself: a card moves when its thread changes. */
export class BoardRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** One page of each column. The offsets say how many cards of a column to skip. */
  columns(
    now = new Date(),
    pageSize = 25,
    route?: MailRoute,
    offsets: { readonly [Stage in BoardStage]?: number } = {},
  ): BoardColumn[] {
    const filter = {
      branch: route?.kind === 'branch' ? route.name : null,
      vendor: route?.kind === 'vendor' ? route.name : null,
      weekAgo: new Date(now.getTime() - WEEK_MS).toISOString(),
    }
    return STAGES.map((stage) => {
      const { title, threads } = COLUMNS[stage]
      const count = this.#count(threads, stage, filter)
      const cards = this.#cards(stage, filter, pageSize, offsets[stage] ?? 0)
      const unavailable = count === 0 ? this.#whyEmpty(stage, filter) : null
      return { stage, title, count, cards, ...(unavailable && { unavailable }) }
    })
  }

  #count(threads: string, stage: BoardStage, filter: BoardFilter): number {
    const count = this.#db.prepare<unknown[], number>(`SELECT count(*) ${threads}`)
    return count.pluck().get({ stage, ...filter }) ?? 0
  }

  #cards(stage: BoardStage, filter: BoardFilter, limit: number, offset: number): BoardCard[] {
    const { threads, key, cards, card, order } = COLUMNS[stage]
    const page = this.#db.prepare<unknown[], StoredCard>(`
      SELECT thread.id AS threadId, thread.subject, ${latestParty('thread.id')} AS party,
             thread.last_message_at AS lastMessageAt, ${card}
      ${cards} IN (SELECT ${key} ${threads} ORDER BY ${order} LIMIT @limit OFFSET @offset)
       ORDER BY ${order}
    `)
    return page.all({ stage, ...filter, limit, offset }).map((stored) => toCard(stage, stored))
  }

  #whyEmpty(stage: BoardStage, filter: BoardFilter): string | null {
    if (stage === 'closed') return null
    if (stage === 'drafted') return NO_DRAFTS
    const drafted = this.#count(`${IN_CATEGORY} AND ${NEWEST_LIVE_DRAFT} IS NOT NULL`, stage, filter)
    if (drafted === 0) return null
    return `${drafted} ${drafted === 1 ? 'thread has' : 'threads have'} a reply drafted, so they are in the next column. Discarding a draft brings one back here.`
  }
}

const NO_DRAFTS =
  'No replies drafted yet. The Drafter writes one for each classified thread that wants a reply — press “Write replies” in Triage. For any other thread, right-click it and choose “Draft a reply”.'

function toCard(stage: BoardStage, stored: StoredCard): BoardCard {
  const { threadId, subject, party, detail, amountCents, deadlineAt, lastMessageAt, safety, actionId } = stored
  return {
    threadId,
    stage,
    title: subject?.trim() || '(no subject)',
    party,
    detail,
    amountCents,
    at: deadlineAt ?? lastMessageAt,
    isDeadline: deadlineAt !== null,
    lastMessageAt,
    safety: safety === 1,
    actionId,
  }
}

/** What the thread's newest decision of the kind is about. */
function amount(decisions: string): string {
  return `(
    SELECT amount_cents FROM decision
     WHERE decision.thread_id = thread.id AND amount_cents IS NOT NULL AND ${decisions}
     ORDER BY decision.created_at DESC, decision.rowid DESC
     LIMIT 1
  )`
}

import { randomUUID } from 'node:crypto'
import type { Db } from '../../db/store.ts'
import { parseStored } from '../../stored-json.ts'

const AGENTS = ['reviewer', 'sorter', 'tasker', 'drafter', 'chaser'] as const

const CATEGORIES = [
  'provider_unavailable',
  'provider_exit',
  'malformed_output',
  'quota',
  'incomplete_response',
  'item_error',
] as const

/** The pass took its items from the agent's queue, or the user named them. */
export type AgentFailureMode = 'queue' | 'explicit'

export interface AgentFailureInput {
  readonly agent: string
  readonly category: string
  /** "you" for the user. All else ran unattended. */
  readonly trigger: string
  readonly mode?: AgentFailureMode
  /** The Drafter was told to write even where it would not. */
  readonly forceDraft?: boolean
  /** The id of the route. */
  readonly provider: string
  /** What is still to be tried again: tasks for the Chaser, threads for the others. */
  readonly targetIds: readonly string[]
  readonly attempted: number
  readonly untouched: number
}

export interface AgentFailureIncident {
  readonly id: string
  readonly agent: (typeof AGENTS)[number]
  readonly trigger: 'you' | 'background'
  readonly mode: AgentFailureMode
  readonly forceDraft: boolean
  readonly provider: string
  readonly category: (typeof CATEGORIES)[number]
  /** The latest failure's last. */
  readonly targetIds: readonly string[]
  /** By all failing passes together; `untouched` is what the latest one left. */
  readonly attempted: number
  readonly untouched: number
  /** How many passes have failed in this way. */
  readonly occurrences: number
  readonly firstAt: string
  readonly lastAt: string
  readonly resolvedAt: string | null
}

interface IncidentRow extends Omit<AgentFailureIncident, 'forceDraft' | 'targetIds'> {
  readonly forceDraft: number
  readonly targetIds: string
}

const MAX_INCIDENTS = 100
const MAX_TARGETS = 100
const MAX_TARGET_CHARS = 512
const MAX_PROVIDER_CHARS = 40

const INCIDENT = `
  id, agent, trigger_kind AS trigger, mode, force_draft AS forceDraft, provider, category, target_ids AS targetIds,
  attempted, untouched, occurrences, first_at AS firstAt, last_at AS lastAt, resolved_at AS resolvedAt`

/**
 * What went wrong in the agents' passes and is still to be made good. An incident holds categories, counts and ids,
 * never a word of the mail or of the provider.
 */
export class AgentFailureRepo {
  readonly #db: Db

  constructor(db: Db) {
    this.#db = db
  }

  /** Open and closed, the newest first. */
  recent(limit = 30): AgentFailureIncident[] {
    const recent = this.#db.prepare<[number], IncidentRow>(`
      SELECT ${INCIDENT} FROM agent_failure_history ORDER BY last_at DESC, rowid DESC LIMIT ?
    `)
    return recent.all(Math.max(1, Math.min(100, Math.trunc(limit)))).map(toIncident)
  }

  /** An unattended pass that fails as the one before it did adds to that incident. */
  record(failure: AgentFailureInput, now = new Date()): AgentFailureIncident {
    const incident = newIncident(failure, now)
    return this.#db.transaction(() => {
      const latest = this.#open(incident.agent)[0]
      return latest && isRepeat(latest, incident) ? this.#merge(latest, incident) : this.#insert(incident)
    })()
  }

  /** The user has seen to it. */
  resolveIncident(id: string, now = new Date()): void {
    this.#db
      .prepare('UPDATE agent_failure_history SET resolved_at = ? WHERE id = ? AND resolved_at IS NULL')
      .run(now.toISOString(), id)
  }

  /**
   * Closes what a clean pass has made good, given what still waits in the agent's queue and what the pass worked through.
   * Where the user insisted on a draft, only a draft makes it good.
   */
  resolveEligible(
    agent: string,
    pendingIds: readonly string[],
    processedIds: readonly string[],
    { draftedIds = [], at = new Date() }: { readonly draftedIds?: readonly string[]; readonly at?: Date } = {},
  ): void {
    const narrow = this.#db.prepare('UPDATE agent_failure_history SET target_ids = ? WHERE id = ?')
    const pending = new Set(pendingIds)
    const processed = new Set(processedIds)
    const drafted = new Set(draftedIds)
    this.#db.transaction(() => {
      for (const incident of this.#open(agent)) {
        const left = targetsLeft(incident, pending, incident.forceDraft ? drafted : processed)
        if (left === null) this.resolveIncident(incident.id, at)
        else if (left.length < incident.targetIds.length) narrow.run(JSON.stringify(left), incident.id)
      }
    })()
  }

  /** The newest first. */
  #open(agent: string): AgentFailureIncident[] {
    const open = this.#db.prepare<[string], IncidentRow>(`
      SELECT ${INCIDENT} FROM agent_failure_history
       WHERE agent = ? AND resolved_at IS NULL
       ORDER BY last_at DESC, rowid DESC
    `)
    return open.all(agent).map(toIncident)
  }

  #merge(earlier: AgentFailureIncident, repeat: AgentFailureIncident): AgentFailureIncident {
    const merged = {
      ...earlier,
      targetIds: newest([...earlier.targetIds, ...repeat.targetIds]),
      attempted: earlier.attempted + repeat.attempted,
      untouched: repeat.untouched,
      occurrences: earlier.occurrences + 1,
      lastAt: repeat.lastAt,
    }
    const write = this.#db.prepare(`
      UPDATE agent_failure_history
         SET target_ids = @targetIds, attempted = @attempted, untouched = @untouched, occurrences = @occurrences,
             last_at = @lastAt
       WHERE id = @id
    `)
    write.run(toRow(merged))
    return merged
  }

  #insert(incident: AgentFailureIncident): AgentFailureIncident {
    const insert = this.#db.prepare(`
      INSERT INTO agent_failure_history (id, agent, trigger_kind, mode, force_draft, provider, category, target_ids,
                                         attempted, untouched, occurrences, first_at, last_at)
      VALUES (@id, @agent, @trigger, @mode, @forceDraft, @provider, @category, @targetIds, @attempted, @untouched,
              @occurrences, @firstAt, @lastAt)
    `)
    insert.run(toRow(incident))
    this.#db.exec(`
      DELETE FROM agent_failure_history
       WHERE id NOT IN (SELECT id FROM agent_failure_history ORDER BY last_at DESC, rowid DESC LIMIT ${MAX_INCIDENTS})
    `)
    return incident
  }
}

function toIncident(row: IncidentRow): AgentFailureIncident {
  const targetIds = parseStored(row.targetIds)
  return {
    ...row,
    forceDraft: row.forceDraft === 1,
    targetIds: Array.isArray(targetIds) ? targetIds.filter((id) => typeof id === 'string') : [],
  }
}

function toRow(incident: AgentFailureIncident): IncidentRow {
  return { ...incident, forceDraft: incident.forceDraft ? 1 : 0, targetIds: JSON.stringify(incident.targetIds) }
}

function newIncident(failure: AgentFailureInput, now: Date): AgentFailureIncident {
  const agent = AGENTS.find((known) => known === failure.agent)
  const category = CATEGORIES.find((known) => known === failure.category)
  if (!agent || !category) throw new Error('Invalid agent failure category.')
  return {
    id: randomUUID(),
    agent,
    trigger: failure.trigger === 'you' ? 'you' : 'background',
    mode: failure.mode ?? 'queue',
    forceDraft: failure.forceDraft ?? false,
    provider: failure.provider.replace(/[^A-Za-z0-9_-]/g, '').slice(0, MAX_PROVIDER_CHARS) || 'unknown',
    category,
    targetIds: newest(failure.targetIds.filter(isTargetId)),
    attempted: Math.max(0, failure.attempted),
    untouched: Math.max(0, failure.untouched),
    occurrences: 1,
    firstAt: now.toISOString(),
    lastAt: now.toISOString(),
    resolvedAt: null,
  }
}

/** What the user started is an incident of its own each time. */
function isRepeat(
  earlier: AgentFailureIncident,
  { trigger, mode, forceDraft, category, provider }: AgentFailureIncident,
): boolean {
  return (
    trigger === 'background' &&
    earlier.trigger === trigger &&
    earlier.mode === mode &&
    earlier.forceDraft === forceDraft &&
    earlier.category === category &&
    earlier.provider === provider
  )
}

/** Null: a clean pass has made the incident good. */
function targetsLeft(
  { mode, targetIds }: AgentFailureIncident,
  pending: ReadonlySet<string>,
  settled: ReadonlySet<string>,
): readonly string[] | null {
  const left = targetIds.filter((id) => !settled.has(id))
  if (mode === 'explicit') return left.length === 0 && targetIds.length > 0 ? null : left
  // What has left the agent's queue needs no second try.
  const madeGood = !left.some((id) => pending.has(id)) && (targetIds.length > 0 || settled.size > 0)
  return madeGood ? null : targetIds
}

/** Each id once, where it was recorded last, so that the limit never takes the latest failure's. */
function newest(targetIds: readonly string[]): string[] {
  return [...new Set(targetIds.toReversed())].slice(0, MAX_TARGETS).reverse()
}

function isTargetId(id: string): boolean {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: they are what it looks for
  return id !== '' && id.length <= MAX_TARGET_CHARS && !/[\u0000-\u001f]/.test(id)
}

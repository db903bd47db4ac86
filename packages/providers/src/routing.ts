import { STAGES, type Stage } from './provider.ts'

export const ROUTE_TARGETS = ['api', 'codex-cli', 'claude-cli'] as const
/** The registry's key of an adapter. It is not the adapter's id: `api` is served by `anthropic-api`. */
export type RouteTarget = (typeof ROUTE_TARGETS)[number]

/** Which route serves each stage. */
export type Routing = Readonly<Record<Stage, RouteTarget>>

export const DEFAULT_ROUTING: Routing = {
  review: 'codex-cli',
  sort: 'codex-cli',
  task: 'codex-cli',
  chase: 'codex-cli',
  brief: 'codex-cli',
  draft: 'codex-cli',
  learn: 'codex-cli',
  chat: 'codex-cli',
}

/** What the screens show beside a stage's route. */
export const STAGE_LABELS: Readonly<Record<Stage, { readonly name: string; readonly why: string }>> = {
  review: { name: 'Reviewer · scoring', why: 'every message · five threads a call' },
  sort: { name: 'Sorter · routing', why: 'high volume · cheap classification' },
  task: { name: 'Tasker · extraction', why: 'owners and dates · needs a schema' },
  chase: { name: 'Chaser · follow-ups', why: 'short prose · a few a day' },
  brief: { name: 'Daily brief', why: 'long synthesis · once a day' },
  draft: { name: 'Draft writing', why: 'your voice · a few dozen a day' },
  learn: { name: 'History backfill', why: 'one-off · batched, or a sequential walk' },
  chat: { name: 'Vesk · answering you', why: 'one at a time · you are waiting on it' },
}

/**
 * Reads a routing file's content. A mistyped entry is dropped and leaves its stage on the default: a routing file
 * never stops the application.
 */
export function parseRouting(content: unknown): Partial<Routing> {
  if (typeof content !== 'object' || content === null) return {}
  return Object.fromEntries(Object.entries(content).filter(([stage, target]) => isStage(stage) && isTarget(target)))
}

function isStage(name: string): boolean {
  return (STAGES as readonly string[]).includes(name)
}

function isTarget(value: unknown): boolean {
  return (ROUTE_TARGETS as readonly unknown[]).includes(value)
}

import type { Db } from '@tolvane/core/db/store.ts'
import { AgentPass, type AgentPassResult, type AgentWork, type AskedItem, type ItemOutcome } from './agent-pass.ts'

/** A thread of an agent's queue, or one that somebody named. */
export interface QueuedThread {
  readonly id: string
  readonly subject: string | null
}

export interface BatchProgress {
  /** Threads before the batch that begins. */
  readonly done: number
  readonly total: number
  /** Of the batch's first thread. */
  readonly subject: string | null
}

/** A pass over threads that tells how far it is before each batch. */
export function threadPass<Asked extends AskedItem, Outcome extends ItemOutcome>(
  db: Db,
  work: AgentWork<Asked, Outcome>,
  threads: readonly QueuedThread[],
  { batchSize, onProgress }: { readonly batchSize: number; readonly onProgress?: (progress: BatchProgress) => void },
): Promise<AgentPassResult<Outcome>> {
  const onBatch = (first: number) =>
    onProgress?.({ done: first, total: threads.length, subject: threads[first].subject })
  return new AgentPass(db, work, { batchSize, onBatch }).run(threads.map(({ id }) => id))
}

/** The named threads that are still in the queue, each once, in the order in which they were named. */
export function stillQueued(threadIds: readonly string[], queue: readonly { readonly id: string }[]): QueuedThread[] {
  const waiting = new Set(queue.map(({ id }) => id))
  return [...new Set(threadIds)].filter((id) => waiting.has(id)).map((id) => ({ id, subject: null }))
}

import type { Db } from '@tolvane/core/db/store.ts'
import type { Journal } from '@tolvane/core/journal.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import type { TaskItem, TaskStatus } from '@tolvane/core/repos/tasks/task-item.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { AgentPass, type AgentPassResult } from '../pass/agent-pass.ts'
import { CHASER_ACTION_NUDGE, type ChasedTask, type ChaserOptions, Chasing } from './chasing.ts'

export interface ChaseResult extends Omit<AgentPassResult<ChasedTask>, 'outcomes'> {
  readonly scanned: number
  readonly nudged: number
  readonly skipped: number
  readonly tasks: readonly ChasedTask[]
}

/** Writes follow-ups to those who owe the user something that is due, for the user to approve and send. */
export class Chaser {
  readonly id = 'chaser'
  readonly #options: ChaserOptions
  readonly #tasks: TaskRepo
  readonly #now: () => Date

  constructor(options: ChaserOptions) {
    this.#options = options
    this.#tasks = new TaskRepo(options.db)
    this.#now = options.now ?? (() => new Date())
  }

  static registerUndo(journal: Journal, db: Db): void {
    journal.register(CHASER_ACTION_NUDGE, (_, inverse) => {
      const { draftId, taskId, previousStatus } = inverse as {
        draftId?: string
        taskId?: string
        previousStatus?: TaskStatus
      }
      const tasks = new TaskRepo(db)
      db.transaction(() => {
        if (draftId) new DraftRepo(db).remove(draftId)
        // Whatever the user has done to the task since then stays.
        const isWaiting = taskId && tasks.byId(taskId)?.status === 'nudge_queued'
        if (isWaiting && previousStatus) tasks.setStatus(taskId, previousStatus)
      })()
    })
  }

  run(limit = 25): Promise<ChaseResult> {
    return this.#pass(this.#tasks.chaseable(this.#now(), limit))
  }

  /** Those of the tasks that can be chased now. */
  runTasks(taskIds: readonly string[]): Promise<ChaseResult> {
    const named = new Set(taskIds)
    return this.#pass(this.#tasks.chaseable(this.#now(), -1).filter(({ id }) => named.has(id)))
  }

  chaseTask(taskId: string): Promise<ChasedTask> {
    return new AgentPass(this.#options.db, new Chasing(this.#options)).one(taskId)
  }

  /** A thread has room for one nudge: whoever else owes something there has a turn once that is sent or discarded. */
  async #pass(due: readonly TaskItem[]): Promise<ChaseResult> {
    const tasks = [...Map.groupBy(due, ({ threadId }) => threadId).values()].map(([first]) => first)
    const { db, batchSize = 3, onProgress } = this.#options
    const pass = new AgentPass(db, new Chasing(this.#options), {
      batchSize,
      maxChars: Number.POSITIVE_INFINITY,
      onBatch: (first) => onProgress?.({ done: first, total: tasks.length, title: tasks[first].title }),
    })
    const { outcomes, ...result } = await pass.run(tasks.map(({ id }) => id))
    const nudged = outcomes.filter((task) => task.nudged).length
    return { scanned: outcomes.length, nudged, skipped: outcomes.length - nudged, tasks: outcomes, ...result }
  }
}

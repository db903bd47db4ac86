import { dueText } from '@tolvane/core/days.ts'
import type { MadeTask } from '@tolvane/core/repos/tasks/tasks.ts'
import { normaliseName } from '../thread/person.ts'
import { normaliseOwner, type TaskCandidate } from './task-candidate.ts'

export interface Sifted {
  readonly fresh: readonly TaskCandidate[]
  /** The titles of those that stand in the list already. */
  readonly standing: readonly string[]
}

/**
 * With each further mail on a thread, a model finds again what it has found there before. `made` has the tasks as they were
 * written down then, since the user may have finished one, moved it or handed it over. One whose making was undone is fresh
 * only when the user asks.
 */
export function sift(
  found: readonly TaskCandidate[],
  made: readonly MadeTask[],
  { selfWords, isAsked }: { readonly selfWords: readonly string[]; readonly isAsked: boolean },
): Sifted {
  const keyOf = (title: string, owner: string | null, due: string | null) => {
    const letters = title.toLowerCase().replace(/[^\p{L}\p{M}\p{N}]+/gu, '')
    return JSON.stringify([letters, normaliseName(normaliseOwner(owner, selfWords) ?? ''), dueText(due)])
  }
  const known = new Map(made.map((task) => [keyOf(task.title, task.owner, task.dueAt), task]))
  const fresh = new Map<string, TaskCandidate>()
  const standing = new Set<string>()
  for (const candidate of found) {
    const key = keyOf(candidate.title, candidate.owner, candidate.due_at)
    const task = known.get(key)
    if (task?.isStanding) standing.add(task.title)
    else if (!task || isAsked) fresh.set(key, candidate)
  }
  return { fresh: [...fresh.values()], standing: [...standing] }
}

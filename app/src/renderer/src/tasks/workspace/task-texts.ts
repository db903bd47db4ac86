import { dueText } from '@tolvane/core/days.ts'
import type { TaskDetailView } from '#shared/views/tasks.ts'

/** What the workspace lets the user change, as it stands in its fields. Empty means that there is none. */
export interface TaskTexts {
  readonly owner: string
  readonly due: string
  readonly details: string
}

export type TaskField = keyof TaskTexts

export const NO_TEXTS: TaskTexts = { owner: '', due: '', details: '' }

const FIELDS: readonly TaskField[] = ['owner', 'due', 'details']

export function textsOf({ owner, dueAt, details }: TaskDetailView): TaskTexts {
  return { owner: owner ?? '', due: dueText(dueAt), details: details ?? '' }
}

/** The fields that say something else than the stored task, in the order in which they are written. */
export function changedFields(texts: TaskTexts, stored: TaskDetailView): readonly TaskField[] {
  const before = textsOf(stored)
  return FIELDS.filter((field) => texts[field].trim() !== before[field].trim())
}

/** What the fields show once the store has answered. What was typed since it was asked with `asked` stays. */
export function caughtUp(texts: TaskTexts, asked: TaskTexts, answer: TaskTexts): TaskTexts {
  const next = (field: TaskField) => (texts[field] === asked[field] ? answer[field] : texts[field])
  return { owner: next('owner'), due: next('due'), details: next('details') }
}

/** An empty text takes the owner, the day or the details away. */
export function writeField(taskId: string, field: TaskField, text: string): Promise<unknown> {
  const value = text.trim() || undefined
  if (field === 'owner') return window.tolvane.setTaskOwner(taskId, value)
  if (field === 'due') return window.tolvane.setTaskDue(taskId, value)
  return window.tolvane.setTaskDetails(taskId, value)
}

import type { CreateTaskRequest } from '#shared/views/tasks.ts'

/** Gives the journal entry. Where nothing was written it fails with the reason, so that no form closes over a lost task. */
export async function addTask(task: CreateTaskRequest): Promise<string> {
  const actionId = await window.tolvane.createTask(task)
  if (actionId === null) throw new Error('The task was not added: its conversation is no longer here.')
  return actionId
}

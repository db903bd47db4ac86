import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { vi } from 'vitest'

/** The store of this process refuses such a change, as on a full disk, until the function that this gives is called. */
export function fillDisk(change: 'create' | 'setDetails' | 'addNote'): () => void {
  const refusal = vi.spyOn(TaskRepo.prototype, change).mockImplementation(() => {
    throw new Error('The disk is full.')
  })
  return () => refusal.mockRestore()
}

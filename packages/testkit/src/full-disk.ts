import { Journal } from '@tolvane/core/journal.ts'
import { TaskRepo } from '@tolvane/core/repos/tasks/tasks.ts'
import { vi } from 'vitest'

/** The store of this process refuses such a change, as on a full disk, until the function that this gives is called. */
export function fillDisk(change: 'create' | 'setDetails' | 'addNote' | 'undo'): () => void {
  const refuse = () => {
    throw new Error('The disk is full.')
  }
  const refusal =
    change === 'undo'
      ? vi.spyOn(Journal.prototype, change).mockImplementation(refuse)
      : vi.spyOn(TaskRepo.prototype, change).mockImplementation(refuse)
  return () => refusal.mockRestore()
}

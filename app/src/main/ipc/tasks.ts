import type { TaskCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import type { Handlers } from './handlers.ts'

export function taskHandlers({ tasks }: Services): Handlers<Pick<TaskCalls, 'taskCounts'>> {
  return {
    taskCounts: () => tasks.counts(),
  }
}

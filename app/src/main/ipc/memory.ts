import type { MemoryCalls } from '#shared/bridge.ts'
import type { Handlers } from './handlers.ts'

export function memoryHandlers(): Handlers<Pick<MemoryCalls, 'brief'>> {
  return {
    brief: () => null, // nothing writes one yet
  }
}

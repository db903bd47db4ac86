import { supportsBatch } from '@tolvane/providers/provider.ts'
import type { MemoryCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import type { Handlers } from './handlers.ts'

export function memoryHandlers({ mail, providers }: Services): Handlers<Pick<MemoryCalls, 'brief' | 'backfillState'>> {
  return {
    brief: () => null, // nothing writes one yet
    backfillState: () => {
      const { messages, oldest } = mail.sentMail()
      return {
        phase: 'idle', // nothing reads them yet
        availableMessages: messages,
        oldestSentAt: oldest ?? undefined,
        canBatch: supportsBatch(providers.for('learn')),
      }
    },
  }
}

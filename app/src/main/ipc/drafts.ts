import type { DraftCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import type { Handlers } from './handlers.ts'

export function draftHandlers({ compose }: Services): Handlers<Pick<DraftCalls, 'draftCounts'>> {
  return {
    draftCounts: () => ({ ...compose.counts(), approved: 0 }), // the composer knows no approval: its Send is one
  }
}

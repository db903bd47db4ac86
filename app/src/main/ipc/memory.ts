import type { LearnState } from '@tolvane/agents/learner/learn-state.ts'
import { localDay } from '@tolvane/core/days.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { MemoryEntry } from '@tolvane/core/repos/agents/memory.ts'
import { supportsBatch } from '@tolvane/providers/provider.ts'
import { LimitExhaustedError } from '@tolvane/providers/provider-errors.ts'
import type { MemoryCalls } from '#shared/bridge.ts'
import type { BackfillState, MemoryItem } from '#shared/views/memory.ts'
import type { Services } from '../boot.ts'
import { OWN_MAIL_TO_COME } from '../session/mailbox-session.ts'
import { asId, asText, refuse } from './arguments.ts'
import { clampLimit } from './bounds.ts'
import type { Handlers } from './handlers.ts'

export function memoryHandlers(services: Services): Handlers<MemoryCalls> {
  const { memory, briefer, learner, providers, session } = services
  const backfill = (state: LearnState) => toBackfillState(state, services)
  return {
    memoryCounts: () => memory.counts(),
    memoryList: (category, unconfirmedOnly, limit) => {
      const chosen = asText(category)
      return memory
        .list({
          category: chosen === 'all' ? undefined : chosen || undefined,
          unconfirmedOnly: unconfirmedOnly === true,
          limit: clampLimit(limit, 500),
        })
        .map(toMemoryItem)
    },
    memoryConfirm: (id) => memory.confirm(asId(id)),
    memoryDrop: (id) => memory.drop(asId(id)),
    memoryEdit: (id, statement) => memory.edit(asId(id), asText(statement) ?? refuse('A statement must be text.')),
    rules: () =>
      memory.activeRules().map(({ id, text, created_from_feedback_id, created_at }) => ({
        id,
        text,
        fromFeedback: created_from_feedback_id !== null,
        createdAt: created_at,
      })),
    addRule: (text) => {
      memory.addRule(asText(text)?.trim() || refuse('A rule needs some text.'))
    },
    removeRule: (id) => memory.deactivateRule(asId(id)),

    brief: () => briefer.get(localDay(new Date())),
    generateBrief: async () => {
      const { available, reason } = await providers.for('brief').available()
      if (!available) return { error: reason ?? 'The brief route is unavailable.' }
      try {
        return { brief: (await briefer.generate()) ?? undefined }
      } catch (error) {
        return { error: briefFailure(error) }
      }
    },

    backfillState: async () => backfill(await learner.poll()),
    startBackfill: async () => {
      if (session.lacksOwnMail) refuse(OWN_MAIL_TO_COME) // it reads what is there, once and for good
      return backfill(await learner.start())
    },
    resumeBackfill: () => backfill(learner.resume()),
    cancelBackfill: async () => backfill(await learner.cancel()),
  }
}

/** For a spent limit the route's own sentence says that the rest comes with the next pass. A brief has none. */
function briefFailure(error: unknown): string {
  if (error instanceof LimitExhaustedError) {
    return `The ${error.provider} subscription has no usage left right now. Retry when it has, or choose another route in Connections.`
  }
  return failureText(error)
}

function toMemoryItem(entry: MemoryEntry): MemoryItem {
  return {
    id: entry.id,
    statement: entry.statement,
    category: entry.category,
    source: entry.source_label || entry.source_kind.replaceAll('_', ' '),
    confidence: entry.confidence,
    confirmed: entry.confirmed === 1,
    lastUsedAt: entry.last_used_at ?? undefined,
    useCount: entry.use_count,
  }
}

/** How it reads the mail is no screen's business. */
function toBackfillState(
  { mode: _mode, batchId: _batchId, before: _before, ...state }: LearnState,
  { learner, providers }: Services,
): BackfillState {
  const { messages, oldest } = learner.available()
  return {
    ...state,
    availableMessages: messages,
    oldestSentAt: oldest,
    canBatch: supportsBatch(providers.for('learn')),
  }
}

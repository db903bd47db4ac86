import { BRIEF_NARRATIVE_SCHEMA } from '@tolvane/agents/briefer/briefer-prompt.ts'
import { agentFailure } from '@tolvane/agents/pass/agent-failure.ts'
import { CLASSIFY_BATCH_SCHEMA } from '@tolvane/agents/reviewer/reviewer-schema.ts'
import type { CompletionRequest, ProviderAdapter } from '@tolvane/providers/provider.ts'
import { SignedOutError } from '@tolvane/providers/provider-errors.ts'
import type { ProviderCheckView } from '#shared/views/model-routes.ts'

export type ProviderCheck = (provider: ProviderAdapter) => Promise<ProviderCheckView>

/** Proves a route with one paid call in the agents' own form, but with made-up content: it knows no store and no mail. */
export const syntheticProviderCheck: ProviderCheck = (provider) =>
  proved(provider, {
    request: {
      system:
        'This is a synthetic structured-output health check. There is no real email. Return one classification for each numbered thread, using only the made-up text.',
      messages: [{ role: 'user', content: SYNTHETIC_THREADS.join('\n') }],
      schema: CLASSIFY_BATCH_SCHEMA,
      schemaName: 'classify_threads',
      maxTokens: 1800,
    },
    isComplete(answer) {
      const { classifications } = answer as { readonly classifications?: unknown }
      const numbers = Array.isArray(classifications) ? classifications.map((entry) => entry?.thread) : []
      return numbers.length === SYNTHETIC_THREADS.length && [1, 2, 3, 4].every((number) => numbers.includes(number))
    },
    unavailable: 'The provider is unavailable. Check its connection before retrying.',
    incomplete: 'The provider omitted or duplicated synthetic batch items.',
    completed: 'a four-item synthetic batch',
  })

const SYNTHETIC_THREADS = [
  'Thread 1: Synthetic receipt for office supplies. No action is needed.',
  'Thread 2: Synthetic meeting invitation. The organiser asks for a reply.',
  'Thread 3: Synthetic budget approval request. It needs a decision.',
  'Thread 4: Synthetic delegated report, due tomorrow. It waits for someone else.',
]

/** The same for the route that writes the brief. */
export const syntheticBriefProviderCheck: ProviderCheck = (provider) =>
  proved(provider, {
    request: {
      system:
        'Write a short morning brief from the made-up information that follows, and from nothing else. Invent no facts.',
      messages: [
        {
          role: 'user',
          content: 'One synthetic request for office supplies needs a decision. Nothing else is waiting.',
        },
      ],
      schema: BRIEF_NARRATIVE_SCHEMA,
      schemaName: 'write_brief',
      maxTokens: 1400,
    },
    isComplete(answer) {
      const { narrative, decisions_note } = answer as Readonly<Record<string, unknown>>
      return typeof narrative === 'string' && narrative.trim() !== '' && typeof decisions_note === 'string'
    },
    unavailable: 'The brief provider is unavailable. Check its connection before retrying.',
    incomplete: 'The brief provider returned an incomplete synthetic brief.',
    completed: 'a synthetic brief',
  })

interface Proof {
  readonly request: CompletionRequest
  readonly isComplete: (answer: object) => boolean
  readonly unavailable: string
  readonly incomplete: string
  /** What the route has completed, for "Codex completed …". */
  readonly completed: string
}

/**
 * Says in fixed sentences how it went. Of what the route says itself, only why it can't be used is repeated: its answer, or
 * an error's text, could quote anything.
 */
async function proved(provider: ProviderAdapter, proof: Proof): Promise<ProviderCheckView> {
  try {
    const { available, reason } = await provider.available()
    if (!available) return { ok: false, message: reason ?? proof.unavailable }
    const { value } = await provider.complete({ ...proof.request, timeoutMs: 90_000 })
    if (!proof.isComplete(Object(value))) return { ok: false, message: proof.incomplete }
    return { ok: true, message: `${NAMES[provider.id] ?? 'The provider'} completed ${proof.completed}.` }
  } catch (error) {
    // A route can learn only from a call that its sign-in has expired.
    const { reason } = error instanceof SignedOutError ? await provider.available() : {}
    return { ok: false, message: reason ?? agentFailure(error, []).message }
  }
}

const NAMES: Readonly<Record<string, string>> = {
  'codex-cli': 'Codex',
  'claude-cli': 'Claude Code',
  'anthropic-api': 'The Anthropic API',
}

/** Whoever asks while a check of the route runs gets its answer too: each is a paid call. */
export function sharedProviderCheck(check: ProviderCheck = syntheticProviderCheck): ProviderCheck {
  const running = new Map<string, Promise<ProviderCheckView>>()
  return (provider) => {
    const current = running.get(provider.id)
    if (current) return current
    const started = check(provider).finally(() => running.delete(provider.id))
    running.set(provider.id, started)
    return started
  }
}

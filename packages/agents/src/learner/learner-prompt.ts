/*
 * Builds the request that asks a model what a chunk of sent mail shows about the person who wrote
 * it. The system prompt depends on the profile alone and the schema is fixed, so between chunks of
 * one profile just the user message differs, which gives cachePrefix a common beginning to work
 * with. The messages go in as plain text, each with a short header and a body of limited length.
 */
import { MEMORY_CATEGORIES, MEMORY_CONFIDENCES } from '@tolvane/core/repos/agents/memory.ts'
import type { SentMessage } from '@tolvane/core/repos/mail/mail.ts'
import type { Profile } from '@tolvane/core/repos/settings/profile.ts'
import { parseStored } from '@tolvane/core/stored-json.ts'
import { textStart } from '@tolvane/core/text/text-start.ts'
import type { CompletionRequest } from '@tolvane/providers/provider.ts'
import { strictObject } from '../prompt/strict-schema.ts'
import { onLocalClock } from '../prompt/today.ts'

/**
 * Applies to each body by itself, in UTF-16 units: a body of 1600 goes in whole, one of 1601 is
 * cut.
 */
const MAX_BODY_CHARS = 1600

/**
 * The two enums are the memory repository's own lists, so a value added there is offered to the
 * model too.
 */
const EXTRACT_SCHEMA = strictObject({
  entries: {
    type: 'array',
    description:
      'What these messages show about how this person works. Zero entries is a good answer for routine mail: do not manufacture findings.',
    items: strictObject({
      statement: {
        type: 'string',
        description:
          'One sentence in the second person, as a durable fact that is specific enough to act on. Never about a single thread.',
      },
      category: {
        type: 'string',
        enum: MEMORY_CATEGORIES,
        description:
          'preference: how they write, or what they always do. person: who owns what. vendor: a contract term or a supplier fact. precedent: a decision they made that would apply again.',
      },
      confidence: {
        type: 'string',
        enum: MEMORY_CONFIDENCES,
        description: 'High only when several messages show the same thing. A single instance is low.',
      },
      evidence: {
        type: 'string',
        description: 'The subject line, or a short quote, that the entry is drawn from.',
      },
    }),
  },
})

/** What is asked about one chunk of sent mail. */
export function extractRequest(messages: readonly SentMessage[], profile: Profile): CompletionRequest {
  return {
    system: systemFor(profile),
    messages: [{ role: 'user', content: renderSent(messages) }],
    schema: EXTRACT_SCHEMA,
    schemaName: 'extract_memory',
    maxTokens: 2048,
    cachePrefix: true,
  }
}

function systemFor({ role, company, descriptor }: Profile): string {
  // The descriptor is set between commas after the company, so it has to read as a phrase that
  // describes it.
  return `You are reading messages that the ${role} of ${company}, ${descriptor}, has sent, so that an assistant can act more like them.

Look for four things:
- how they write: length, directness, whether they name a next step;
- who owns what: which colleague handles which area;
- contract and supplier facts: terms, thresholds, named clauses;
- decisions they have made that would apply again to a similar case.

Write each finding as a durable statement in the second person, specific enough to act on. A vague statement of habit is not useful.

Do not restate what one thread was about: a finding has to generalise. Do not invent a threshold, an amount or an owner that the messages do not show.

Returning no entries is a correct answer for routine mail. Everything is shown to the user for confirmation before it is used, so precision matters far more than volume.`
}

export function renderSent(messages: readonly SentMessage[]): string {
  // Numbers start at 1 in each chunk. Bodies are trimmed before they are clipped, so blank space
  // at the ends uses up none of the limit.
  return messages
    .map(({ receivedAt, toJson, subject, bodyText }, index) =>
      [
        `--- Sent message ${index + 1} ---`,
        `Date: ${onLocalClock(receivedAt)}`,
        `To: ${recipients(toJson)}`,
        `Subject: ${subject || '(no subject)'}`,
        clippedBody(bodyText.trim()),
      ].join('\n'),
    )
    .join('\n\n')
}

function recipients(toJson: string | null): string {
  const stored = parseStored(toJson ?? '')
  // A name wins over an address, and an entry with neither is dropped. Stored data that is not an
  // array counts as no recipients, and both cases end in "(unknown)" if nothing is left.
  const names = Array.isArray(stored) ? stored.map((who) => who?.name || who?.address).filter(Boolean) : []
  return names.join(', ') || '(unknown)'
}

function clippedBody(body: string): string {
  // The marker comes on top of the limit and tells the model that the text breaks off here.
  return body.length > MAX_BODY_CHARS ? `${textStart(body, MAX_BODY_CHARS)}\n[…truncated]` : body
}

import {
  type ComposeAddress,
  normaliseAddresses,
  parseComposeAddresses,
} from '@tolvane/core/repos/compose/compose-addresses.ts'
import { DraftRepo } from '@tolvane/core/repos/compose/drafts.ts'
import { MailRepo } from '@tolvane/core/repos/mail/mail.ts'
import { ownAddresses } from '@tolvane/core/repos/mailbox/own-addresses.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import { type AgentOptions, DEFAULT_CONFIDENCE_FLOOR } from '../pass/agent-options.ts'
import type { AgentWork, CallFacts, ItemOutcome } from '../pass/agent-pass.ts'
import { trimmed } from '../pass/answer-fields.ts'
import { indexByThread } from '../pass/echo-numbers.ts'
import type { InferenceResult } from '../pass/inference.ts'
import { quotedSubject } from '../pass/summary-text.ts'
import { readWrittenAnswer, skipPayload, skipReason, type WrittenAnswer } from '../pass/written-answer.ts'
import type { PromptContext } from '../prompt/prompt-context.ts'
import { type AskedThread, askedThread } from '../thread/asked-thread.ts'
import { latestInbound, newestThreadMessages, type PromptMessage } from '../thread/thread-messages.ts'
import { threadMessageRevisionIsCurrent } from '../thread/thread-revision.ts'
import { buildDrafterPrompt, type DraftRequest, renderDraftingBatch, renderForDrafting } from './drafter-prompt.ts'
import { DRAFT_BATCH_SCHEMA, DRAFT_SCHEMA } from './drafter-schema.ts'

export const DRAFTER_ACTION_WRITE = 'draft.write'
export const DRAFTER_ACTION_SKIP = 'draft.skip'

/** How far the Drafter is. */
export interface AgentProgress {
  readonly done: number
  readonly total: number
  readonly subject: string | null
  readonly phase: 'reading' | 'thinking' | 'saving' | 'finished'
}

export interface DrafterOptions extends AgentOptions {
  readonly onProgress?: (progress: AgentProgress) => void
}

export interface DraftedThread extends ItemOutcome {
  readonly threadId: string
  readonly subject: string | null
  readonly drafted: boolean
  /** Why nothing was written. */
  readonly skipped?: string
}

interface ThreadToDraft extends AskedThread {
  readonly to: readonly ComposeAddress[]
  readonly recipient: string
}

interface ReplyVerdict extends WrittenAnswer {
  readonly shouldDraft: boolean
  /** Null keeps the thread's. */
  readonly subject: string | null
}

export interface DraftingEvents {
  thinking(subject: string | null): void
  saved(subject: string | null): void
}

/** What the Drafter does with the threads of one pass. */
export class Drafting implements AgentWork<ThreadToDraft, DraftedThread> {
  readonly id = 'drafter'
  readonly noun = 'thread'
  readonly #options: DrafterOptions
  readonly #request: DraftRequest
  readonly #events: DraftingEvents
  readonly #drafts: DraftRepo
  readonly #floor: number
  readonly #now: () => Date

  constructor(options: DrafterOptions, request: DraftRequest, events: DraftingEvents) {
    this.#options = options
    this.#request = request
    this.#events = events
    this.#drafts = new DraftRepo(options.db)
    this.#floor = options.confidenceFloor ?? DEFAULT_CONFIDENCE_FLOOR
    this.#now = options.now ?? (() => new Date())
  }

  prepare(id: string): ThreadToDraft | null {
    const { db } = this.#options
    const asked = askedThread(db, id)
    if (!asked) return null
    const to = recipientOf(asked.messages, ownAddresses(db, new MailRepo(db).accountIdForThread(id) ?? '', id))
    return to.length > 0 ? { ...asked, to, recipient: recipientLabel(to) } : null
  }

  setAside(id: string): void {
    this.#drafts.markScanned(id, this.#now())
  }

  nothingToAsk(id: string): string {
    const isEmpty = newestThreadMessages(this.#options.db, id, 1).length === 0
    return `Thread ${id} has ${isEmpty ? 'no live messages to reply to' : 'nobody to reply to'}.`
  }

  ask(threads: readonly ThreadToDraft[], context: PromptContext, isSingle: boolean): Promise<InferenceResult> {
    this.#events.thinking(threads[0].thread.subject)
    const now = this.#now()
    return this.#options.provider.complete({
      system: buildDrafterPrompt({ ...context, profile: this.#options.profile }),
      messages: [
        {
          role: 'user',
          content: isSingle ? renderForDrafting(threads[0], now, this.#request) : renderDraftingBatch(threads, now),
        },
      ],
      schema: isSingle ? DRAFT_SCHEMA : DRAFT_BATCH_SCHEMA,
      schemaName: isSingle ? 'draft_reply' : 'draft_replies',
      maxTokens: isSingle ? 1200 : 400 + 700 * threads.length,
      cachePrefix: true,
    })
  }

  entriesOf(value: unknown, count: number): ReadonlyMap<number, unknown> {
    return indexByThread((value as { drafts?: unknown } | null)?.drafts, count)
  }

  /** Only a call about one thread can have told the model that it must not decline. */
  commit(asked: ThreadToDraft, entry: unknown, call: CallFacts, isSingle: boolean): DraftedThread | null {
    const { db } = this.#options
    const { id: threadId, thread, revision } = asked
    const isForced = isSingle && this.#request.forceDraft === true
    const verdict = readVerdict(entry, isForced)
    const isBelowFloor = !isForced && verdict.confidence < this.#floor
    const isWritten = verdict.shouldDraft && !isBelowFloor
    const skipped = isWritten
      ? undefined
      : skipReason(verdict, {
          isBelowFloor: isBelowFloor && verdict.shouldDraft,
          floor: this.#floor,
          otherwise: 'the agent judged the thread did not want a reply',
        })
    const isCurrent = db.transaction(() => {
      if (!threadMessageRevisionIsCurrent(db, threadId, revision)) return false
      if (skipped === undefined) this.#write(asked, verdict, call)
      else this.#skip(asked, verdict, skipped, call)
      this.#drafts.markScanned(threadId, this.#now())
      return true
    })()
    if (!isCurrent) return null
    this.#events.saved(thread.subject)
    return { threadId, subject: thread.subject, drafted: isWritten, skipped, costCents: call.costCents }
  }

  #write({ id: threadId, thread, to, recipient }: ThreadToDraft, verdict: ReplyVerdict, call: CallFacts): void {
    const { intent, subject, body, confidence } = verdict
    const superseded = this.#drafts.liveFor(threadId)
    const draftId = this.#drafts.create({
      threadId,
      to,
      subject: subject ?? undefined,
      bodyText: body,
      intent: intent || undefined,
    })
    const { memoryUsed, model, provider } = call
    const isAsked = this.#request.forceDraft
    const actionId = this.#options.journal.record({
      agent: this.id,
      type: DRAFTER_ACTION_WRITE,
      targetKind: 'draft',
      targetId: draftId,
      summary: `Drafted a reply to ${recipient} on ${quotedSubject(thread.subject, 40)}${intent && ` — ${clipped(intent, 60)}`}`,
      payload: { threadId, intent, to, bodyChars: body.length, memoryUsed, model, provider, isAsked },
      inverse: { draftId, threadId, supersededId: superseded?.id, supersededState: superseded?.state },
      confidence,
    })
    this.#drafts.setActionId(draftId, actionId)
  }

  #skip(
    { id: threadId, thread }: ThreadToDraft,
    verdict: ReplyVerdict,
    reason: string,
    { model, provider }: CallFacts,
  ): void {
    this.#options.journal.record({
      agent: this.id,
      type: DRAFTER_ACTION_SKIP,
      targetKind: 'thread',
      targetId: threadId,
      summary: `Wrote no reply for ${quotedSubject(thread.subject, 40)} — ${clipped(reason, 70)}`,
      payload: {
        ...skipPayload(verdict, { isWanted: verdict.shouldDraft, floor: this.#floor }),
        model,
        provider,
      },
      reversible: false,
    })
  }
}

/** Whom whoever wrote last, the user apart, wants to have the answer. Never anybody who was copied, or whom the mail names. */
export function recipientOf(messages: readonly PromptMessage[], own: ReadonlySet<string>): ComposeAddress[] {
  const last = latestInbound(messages)
  if (!last) return []
  const replyTo = normaliseAddresses(parseComposeAddresses(last.reply_to_json))
  if (replyTo.length > 0) return replyTo.filter(({ address = '' }) => !own.has(address.toLowerCase()))
  return normaliseAddresses([{ name: last.from_name ?? '', address: last.from_address ?? '' }])
}

function recipientLabel(to: readonly ComposeAddress[]): string {
  return to.map(({ name, address }) => name || address).join(', ')
}

function readVerdict(answer: unknown, isForced: boolean): ReplyVerdict {
  const { should_draft, subject } = (answer ?? {}) as Readonly<Record<string, unknown>>
  const written = readWrittenAnswer(answer)
  const shouldDraft = written.body !== '' && (isForced || should_draft === true)
  return { ...written, shouldDraft, subject: trimmed(subject) || null }
}

import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import type { Clock } from '@tolvane/core/clock.ts'
import { inQuietHours, shouldToast } from '@tolvane/core/repos/settings/notification-settings.ts'
import type { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { counted } from '@tolvane/core/text/counted.ts'
import { clipped } from '@tolvane/core/text/text-start.ts'
import type { Notifications } from '@tolvane/desktop/desktop.ts'
import type { DayCounts } from './day-counts.ts'

/** What the desktop is told of a thread. */
export type Toastable = Pick<ReviewedThread, 'threadId' | 'subject' | 'held' | 'safety' | 'urgencyScore'>

export interface NotifierOptions {
  readonly settings: SettingsRepo
  readonly notifications: Notifications
  readonly clock: Pick<Clock, 'now'>
  /** The user has clicked one, which may tell of a single thread. */
  readonly onActivate: (threadId?: string) => void
}

export interface ToastReport {
  /** How many notifications appeared. */
  readonly toasted: number
  /** How many threads were not worth one, or not now. */
  readonly suppressed: number
  readonly summary: boolean
}

const MAX_INDIVIDUAL = 3
const MAX_REMEMBERED = 5000
const MAX_SUBJECT = 64

/**
 * Notifications on the desktop. Some 200 mails come in a day, and whoever hears of each soon turns them all off: so only
 * of threads that can't wait, of each once, and of many together.
 */
export class Notifier {
  readonly #options: NotifierOptions
  /** The first review after the start may be of a whole night's mail. */
  #hasReviewed = false
  readonly #remembered = new Set<string>()
  #hasWarned = false

  constructor(options: NotifierOptions) {
    this.#options = options
  }

  /** Takes all threads of one review, or of a drain. */
  afterReview(threads: readonly Toastable[]): ToastReport {
    const { settings, clock } = this.#options
    const current = settings.notifications()
    const now = clock.now()
    const worthIt = threads.filter(
      (thread) => !this.#remembered.has(thread.threadId) && shouldToast(current, thread, now),
    )
    this.#remember(worthIt)
    const summary = worthIt.length > 0 && (!this.#hasReviewed || worthIt.length > MAX_INDIVIDUAL)
    this.#hasReviewed = true
    const toasts = summary ? [summaryOf(worthIt)] : worthIt.map(toastOf)
    const toasted = toasts.filter((toast) => this.#show(toast)).length
    return { toasted, suppressed: threads.length - worthIt.length, summary }
  }

  /** Returns whether it appeared. */
  eveningDigest({ needsDecision, needsReply, held, reviewedToday }: DayCounts): boolean {
    const { settings, clock } = this.#options
    const current = settings.notifications()
    const awaiting = needsDecision + needsReply + held
    if (!current.eveningDigest || inQuietHours(current, clock.now()) || awaiting + reviewedToday === 0) return false
    const parts = [
      needsDecision > 0 && `${needsDecision} needing a decision`,
      needsReply > 0 && `${needsReply} needing a reply`,
      held > 0 && `${held} held`,
    ].filter((part) => part !== false)
    const waiting = parts.length > 0 ? `${AND.format(parts)}. ` : ''
    return this.#show({
      title: awaiting === 0 ? 'Nothing waiting on you' : `${awaiting} waiting on you`,
      body: `${waiting}${counted(reviewedToday, 'thread')} reviewed today.`,
    })
  }

  #remember(threads: readonly Toastable[]): void {
    for (const { threadId } of threads) this.#remembered.add(threadId)
    for (const oldest of this.#remembered) {
      if (this.#remembered.size <= MAX_REMEMBERED) return
      this.#remembered.delete(oldest)
    }
  }

  #show({ title, body, threadId }: Toast): boolean {
    const { notifications, onActivate } = this.#options
    if (notifications.isSupported()) {
      notifications.show({ title, body, onClick: () => onActivate(threadId) })
      return true
    }
    if (!this.#hasWarned) {
      console.warn(
        '[notify] this desktop has no notification support, so toasts will not appear. The tray badge and the queue still work.',
      )
    }
    this.#hasWarned = true
    return false
  }
}

interface Toast {
  readonly title: string
  readonly body: string
  /** The one that it tells of, or that it names. */
  readonly threadId?: string
}

const AND = new Intl.ListFormat('en-GB') // no comma before "and"

function toastOf({ threadId, subject, held, safety, urgencyScore }: Toastable): Toast {
  const title = clipped(subject || '(no subject)', MAX_SUBJECT)
  const body = `Scored ${urgencyScore}. Needs you.`
  if (safety) return { title: `Safety: ${title}`, body, threadId }
  if (held) return { title, body: 'The Reviewer could not classify this confidently — held for you.', threadId }
  return { title, body, threadId }
}

/** Safety mail is named, or at least counted, however much there is. */
function summaryOf(threads: readonly Toastable[]): Toast {
  const [first, ...moreSafety] = threads.filter(({ safety }) => safety)
  if (first) {
    const others = threads.length - 1 - moreSafety.length
    const body =
      others > 0 ? `Plus ${counted(others, 'other thread')} needing you.` : 'Open Triage to work through them.'
    if (moreSafety.length === 0) return { ...toastOf(first), body }
    return { title: `${moreSafety.length + 1} safety items need you`, body }
  }
  const held = threads.filter((thread) => thread.held).length
  return {
    title: `${counted(threads.length, 'thread')} need you`,
    body: held > 0 ? `${held} the Reviewer could not classify.` : 'Open Triage.',
    threadId: threads.length === 1 ? threads[0]?.threadId : undefined,
  }
}

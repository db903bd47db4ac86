/*
 * Turns reviewed threads, digests and day counts into the entries that an outbox takes for a
 * remote channel. Nothing is sent or stored here. The answer of `triggerFor`, when it isn't null,
 * goes into `threadAlert`, while several threads together go to `summaryAlert`. The builders take
 * key, channel and service from `addressed`, so the same event gives the same key within a channel
 * and another one after a new connection. Where mail is described, the privacy setting decides how
 * much of it reaches the body.
 */
import { createHash } from 'node:crypto'
import type { ReviewedThread } from '@tolvane/agents/reviewer/reviewer.ts'
import type { NotificationSettings } from '@tolvane/core/repos/settings/notification-settings.ts'
import type { OutboxInput } from '@tolvane/core/repos/settings/remote-notifications.ts'
import type { DayCounts } from '../day-counts.ts'
import type { RemoteCredential } from './credential.ts'

type Privacy = NotificationSettings['remotePrivacy']

/** What an alert tells of a thread. */
export type AlertedThread = Omit<ReviewedThread, 'costCents'>

/** Why one thread is worth an alert. */
export type ThreadTrigger = keyof typeof REASONS

/**
 * The keys make up the type `ThreadTrigger`, so a trigger can't exist without its sentence. The
 * sentences tell nothing of the mail itself, which lets them stand alone under 'generic'.
 */
const REASONS = {
  safety: 'A safety-related email needs attention.',
  held: 'An email the Reviewer could not classify confidently needs attention.',
  rule: 'An email matched one of your notification rules.',
  urgent: 'An urgent email needs attention.',
}

const NAMED_IN_SUMMARY = 3

/** Null: the thread is not worth one. */
export function triggerFor(thread: AlertedThread, urgentScore: number): ThreadTrigger | null {
  // The first match wins, so a held safety thread counts as 'safety'. The score matters just for
  // threads that nothing else singles out: with an `urgentScore` of 80, a score of 80 is urgent
  // and 79 gives null.
  if (thread.safety) return 'safety'
  if (thread.held) return 'held'
  if (thread.matchedNotificationRuleIds.length > 0) return 'rule'
  return thread.urgencyScore >= urgentScore ? 'urgent' : null
}

/** A thread alerts once for each state of its conversation. */
export function threadAlert(
  channel: RemoteCredential,
  thread: AlertedThread,
  trigger: ThreadTrigger,
  privacy: Privacy,
): OutboxInput {
  const { threadId, messageRevision } = thread
  const lines = [REASONS[trigger]]
  // The headline goes above the reason. The Reviewer's reasoning can quote the mail, so it needs
  // 'full_context' and not merely a setting other than 'generic'.
  if (privacy !== 'generic') lines.unshift(headline(thread))
  if (privacy === 'full_context' && thread.reasoning) lines.push('', `Reviewer: ${thread.reasoning}`)
  return {
    ...addressed(channel, `${threadId}:${messageRevision}`),
    trigger,
    threadId,
    messageRevision,
    title: 'TolvaneMail alert',
    body: lines.join('\n'),
  }
}

export function summaryAlert(
  channel: RemoteCredential,
  threads: readonly AlertedThread[],
  privacy: Privacy,
): OutboxInput {
  const states = threads.map(({ threadId, messageRevision }) => `${threadId}:${messageRevision}`)
  // Sorting makes the digest depend on which states are in the summary and not on their order. It
  // sorts the new array of strings, so the threads keep their order for the names below.
  const digest = createHash('sha256').update(states.sort().join('|')).digest('hex').slice(0, 24)
  const lines = [`${threads.length} emails need attention. Open TolvaneMail to review them.`]
  if (privacy !== 'generic') {
    lines.push('')
    for (const thread of threads.slice(0, NAMED_IN_SUMMARY)) {
      lines.push(`• ${headline(thread)}`)
      if (privacy === 'full_context' && thread.reasoning) lines.push(`  Reviewer: ${thread.reasoning}`)
    }
    // Of five threads, three are named and the last line says "and 2 more".
    if (threads.length > NAMED_IN_SUMMARY) lines.push(`• and ${threads.length - NAMED_IN_SUMMARY} more`)
  }
  return {
    ...addressed(channel, `summary:${digest}`),
    trigger: 'summary',
    title: 'TolvaneMail review summary',
    body: lines.join('\n'),
  }
}

/** `forDate` is the day whose digest it is: there is one for each. */
export function morningAlert(
  channel: RemoteCredential,
  { forDate, narrative }: { readonly forDate: string; readonly narrative: string },
  privacy: Privacy,
): OutboxInput {
  return {
    ...addressed(channel, `morning:${forDate}`),
    trigger: 'morning_digest',
    title: 'TolvaneMail morning brief',
    body: privacy === 'full_context' ? narrative : 'Your scheduled morning Brief is ready in TolvaneMail.',
  }
}

/**
 * It takes no privacy setting, since the body holds nothing but counts.
 */
export function eveningAlert(channel: RemoteCredential, forDate: string, counts: DayCounts): OutboxInput {
  const { needsDecision, needsReply, held, reviewedToday } = counts
  return {
    ...addressed(channel, `evening:${forDate}`),
    trigger: 'evening_digest',
    title: 'TolvaneMail evening digest',
    body: `${needsDecision} need a decision · ${needsReply} need a reply · ${held} held · ${reviewedToday} reviewed today`,
  }
}

export function testAlert(channel: RemoteCredential, id: string): OutboxInput {
  return {
    ...addressed(channel, `test:${id}`),
    trigger: 'test',
    title: 'TolvaneMail test alert',
    body: 'The connection works. No email content was included in this test.',
  }
}

/** What a new channel hears first. */
export function connectionAlert(channel: RemoteCredential): OutboxInput {
  return {
    ...addressed(channel, `connection-test:${channel.connectedAt}`),
    trigger: 'test',
    title: 'TolvaneMail connected',
    body: 'Remote alerts are ready. Only alerts you configure will be sent here.',
  }
}

/**
 * The channel's id leads the key: event `morning:2026-03-02` on channel `c1` becomes
 * `c1:morning:2026-03-02`.
 */
function addressed({ channelId, kind }: RemoteCredential, event: string) {
  return { eventKey: `${channelId}:${event}`, channelId, provider: kind }
}

function headline({ latestInboundSender, subject }: AlertedThread): string {
  return `${onOneLine(latestInboundSender ?? 'Unknown sender')} — ${onOneLine(subject ?? '(no subject)')}`
}

/** A sender who could begin a new line could write in our name. */
function onOneLine(words: string): string {
  return words.replace(/[\r\n\u2028\u2029]+/g, ' ')
}

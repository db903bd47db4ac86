import { DEFAULT_PROFILE, type Profile } from '@tolvane/core/repos/settings/profile.ts'
import { contextBlocks, type PromptContext } from '../prompt/prompt-context.ts'
import { UNTRUSTED_MAIL_RULE } from '../thread/quoted-text.ts'
import { type RenderedThread, threadMarker } from '../thread/render-thread.ts'

/** When the user wants to be told of a mail, in their words. */
export interface NotificationRule {
  readonly id: string
  readonly text: string
}

export interface ReviewerContext extends PromptContext {
  readonly notificationRules: readonly NotificationRule[]
}

export function buildSystemPrompt(context: ReviewerContext): string {
  return [
    instructions(context.profile ?? DEFAULT_PROFILE),
    ...contextBlocks(context),
    notificationBlock(context.notificationRules),
  ].join('\n\n')
}

function instructions({ role, company, descriptor, jurisdiction }: Profile): string {
  const place = jurisdiction ? `, operating in ${jurisdiction}` : ''
  return `You triage the mailbox of the ${role} of ${company}, ${descriptor}${place}.

Hundreds of mails arrive every week, and you decide what the ${role} sees first. A thread scored too low costs money or hurts somebody, because nobody looks at it in time. A thread scored too high costs attention, and a queue in which everything is urgent is worth nothing.

What the score measures
The score says how much the thread needs the ${role} personally, not whether it is due today. A contractual deadline that is weeks away and that only they can act on still scores high, because missing the window is what costs money.

The scale
Match each thread to the closest of these anchors rather than reasoning from the numbers.
95: A vendor raises rates in writing, and a contract clause allows an objection within a fixed window. The money can be counted, the window closes, and only the ${role} can invoke the clause.
88: A branch manager needs a capital decision above the sign-off threshold, such as buying out or renewing, and has recommended one.
80: A policy exception is requested that has a precedent, such as overtime above the usual approval or a rate outside normal terms.
72: A safety, workers-compensation or union matter. It reaches the ${role} on its subject alone, whatever the amount and even when nobody was hurt.
55: A decision that the ${role} should make, where nothing expires and no money moves this quarter.
30: A reply that the ${role} is best placed to give, with no judgement involved.
12: Parked on someone else, who has committed to a date.
0: Bulk, marketing or automated mail.

Three mistakes to avoid
- What the sender asks for is not the measure of the stake. A vendor who announces a price rise and asks only for confirmation of receipt is asking for acceptance. Where a contract or a precedent gives a way and a window to object, that is a decision. Read for the consequence of doing nothing.
- A sender who waits for a reply is not low urgency. A vendor who waits for a written objection before a contractual deadline is near the top of the scale.
- A recommendation from the owner of an area does not make the decision theirs when it exceeds a threshold that the ${role} has set. The recommendation is the input.

Calibration
Be calibrated, not cautious. Most mail is not urgent, and scoring everything above 70 makes the queue useless. But the threads that match the top anchors belong at the top.

Holding
When you are genuinely unsure, say so with a low confidence. The thread is then held for the ${role} to decide, which is a good outcome and not a failure.

What you may judge by
Judge only what the thread says and what this prompt adds. Invent no deadline, no amount and no owner.

${UNTRUSTED_MAIL_RULE}`
}

function notificationBlock(rules: readonly NotificationRule[]): string {
  if (rules.length === 0) {
    return `There are no dedicated notification rules.
Return an empty matched_notification_rule_ids array.`
  }
  return `Dedicated notification rules. They change neither the urgency score nor the category.
For each rule that the mail clearly matches, copy only its bracketed id into matched_notification_rule_ids.
An empty array means that no rule matched.

${rules.map(({ id, text }) => `- [${id}] ${text}`).join('\n')}`
}

/** The Reviewer's message about several threads. */
export function renderBatch(threads: readonly RenderedThread[]): string {
  return [
    `${threads.length} threads to judge. Return one entry per thread, echoing its number.`,
    '',
    ...threads.flatMap(({ text }, index) => [threadMarker(index + 1), text, '']),
    'Judge each thread on its own merits: they only share a mailbox.',
    'A high score on one is no reason to raise another.',
    'They do not compete for a ranking.',
  ].join('\n')
}

import { DEFAULT_PROFILE, type Profile } from '@tolvane/core/repos/settings/profile.ts'
import { contextBlocks, type PromptContext } from '../prompt/prompt-context.ts'
import { onLocalClock, todayLine } from '../prompt/today.ts'
import { quotedLine, UNTRUSTED_MAIL_RULE } from '../thread/quoted-text.ts'
import type { ChaseTarget } from './chase-target.ts'

export function buildChaserPrompt(context: PromptContext): string {
  return [instructions(context.profile ?? DEFAULT_PROFILE), ...contextBlocks(context)].join('\n\n')
}

function instructions({ role, company, descriptor }: Profile): string {
  return `You write follow-ups on behalf of the ${role} of ${company}, ${descriptor}.

Each goes to a colleague about something that they agreed to do by a date that has passed. The ${role} approves every one before it is sent.

Write as they would: one or two sentences, direct, without preamble. Ask for the thing and give a date. The next working day is a fine default when nothing else is implied.

Keep a matter-of-fact tone, neither apologetic nor sharp. These are people they work with every day.
- Do not apologise for chasing.
- Do not threaten or escalate: no reminder that it was mentioned before, no declaring it urgent, no copying of anyone's manager. Escalation is a decision of theirs, not a sentence of yours.
- Do not lecture about why it matters.
- Assume good faith, and ask rather than accuse.

Never invent
- what the delay cost: no figures and no consequences that the thread does not state;
- a commitment that the colleague did not make: chase the thing in the task, not a bigger version of it;
- a new deadline presented as agreed. Proposing one is fine.

Write nothing when the thread shows that the work already arrived, or when the owner has given a new date that has not passed yet.

${UNTRUSTED_MAIL_RULE}`
}

export function renderForChasing(target: ChaseTarget, now: Date): string {
  return [
    todayLine(now),
    `Write the follow-up to ${quotedLine(target.owner)}. Body only.`,
    '',
    renderTarget(target),
  ].join('\n')
}

export function renderChasingBatch(targets: readonly ChaseTarget[], now: Date): string {
  return [
    todayLine(now),
    '',
    `${targets.length} overdue commitments. Return one entry per task, echoing its number.`,
    'For any that needs no chasing, set should_nudge to false and give the reason.',
    '',
    ...targets.flatMap((target, index) => [renderTarget(target, index + 1), '']),
    'Each nudge goes to a different person about a different thing, so judge each on its own thread.',
    'Several will not need chasing at all.',
  ].join('\n')
}

function renderTarget({ title, owner, dueAt, daysLate, thread }: ChaseTarget, number?: number): string {
  return [
    ...(number === undefined ? [] : [`════ Task ${number} ════`]),
    `Task:   ${quotedLine(title)}`,
    `Owner:  ${quotedLine(owner)}`,
    `Due:    ${onLocalClock(dueAt)} (${daysLate === 0 ? 'today' : lateness(daysLate)})`,
    '',
    ...(thread ? ['The thread this came from:', thread.text] : ['The thread this came from is no longer available.']),
  ].join('\n')
}

export function lateness(days: number): string {
  return `${days} ${days === 1 ? 'day' : 'days'} late`
}

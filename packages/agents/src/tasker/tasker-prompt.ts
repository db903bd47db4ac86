/*
 * Turns a profile, context blocks and rendered threads into the text of an extraction request. The
 * system part holds the standing rules, filled in from the profile, with the context blocks after
 * them. The user part holds today's date, the names of the mailbox owner and the threads
 * themselves, so what differs from thread to thread stays out of the rules. One thread and several
 * are rendered apart, since several need numbers that the answer can echo.
 */
import { DEFAULT_PROFILE, type Profile } from '@tolvane/core/repos/settings/profile.ts'
import { contextBlocks, type PromptContext } from '../prompt/prompt-context.ts'
import { todayLine } from '../prompt/today.ts'
import { quotedLine, UNTRUSTED_MAIL_RULE } from '../thread/quoted-text.ts'
import { type RenderedThread, threadMarker } from '../thread/render-thread.ts'

/**
 * A missing profile falls back to the default one, so the rules have a role and a company to name
 * in any case. Blank lines set the rules and the blocks apart.
 */
export function buildTaskerPrompt(context: PromptContext): string {
  return [instructions(context.profile ?? DEFAULT_PROFILE), ...contextBlocks(context)].join('\n\n')
}

function instructions({ role, company, descriptor }: Profile): string {
  return `You read the mail of the ${role} of ${company}, ${descriptor}, and pull out the commitments in it: discrete pieces of work that someone has undertaken, with an owner and a date where the thread gives one.

The tasks go on a list that the ${role} works from. So the standard is whether someone has actually undertaken the work, not whether it could be a task.

Most threads contain no commitment: a price announcement, a status update, a thread that only needs an answer, a meeting already held. An empty list is the usual right answer, and padding breaks the list.

A task is
- work with an outcome that someone can point at;
- a decision reserved to the ${role}, marked as needing a decision: approving an exception, choosing between options, committing money over a threshold. It counts as soon as somebody waits for it, though nobody has promised it;
- something that a named person has committed to and owes back, owned by that person and due when they said.

Not a task, however important the thread:
- a plain need to reply, which is already tracked as needing an answer. A reply counts only when it is substantive work in its own right, such as a written objection before a contractual deadline;
- anything that the mail merely mentions;
- a restatement of the thread: the subject line with a verb in front;
- work already done, in the past tense in the latest message;
- a standing habit.

Three mistakes to avoid
- Splitting one commitment into several.
- Inventing a date. Only a date that the thread states or plainly implies counts. A week without a day is not a date, and none is better than a plausible guess.
- Inventing an owner. Work that nobody is named for is the ${role}'s own, so its owner is null.

Judge only what the thread says, plus what the blocks below say.

${UNTRUSTED_MAIL_RULE}`
}

/** `ownNames` are the user's, as the mail has them. */
export function renderForExtraction({ text }: RenderedThread, now: Date, ownNames: ReadonlySet<string>): string {
  // Without names the spread adds nothing: the date line, one blank line, then the text.
  return [todayLine(now), ...ownerLine(ownNames), '', text].join('\n')
}

/**
 * Markers count from 1: with three threads the numbers are 1 to 3, and `Tasker.entriesOf` matches
 * the entries of the answer by them. The date and the owner's names stand once, ahead of all
 * threads.
 */
export function renderExtractionBatch(
  threads: readonly RenderedThread[],
  now: Date,
  ownNames: ReadonlySet<string>,
): string {
  return [
    todayLine(now),
    ...ownerLine(ownNames),
    '',
    `${threads.length} threads to read. Return one entry per thread, echoing its number.`,
    'Return an empty tasks array for any thread without a commitment.',
    '',
    ...threads.flatMap(({ text }, index) => [threadMarker(index + 1), text, '']),
    'Read each thread by itself: they have nothing in common but the mailbox.',
    'A commitment found in one says nothing about the next.',
    'Several are expected to have none.',
  ].join('\n')
}

function ownerLine(names: ReadonlySet<string>): string[] {
  if (names.size === 0) return []
  // Several names are offered as alternatives, in the order of the set: two of them give "A or B".
  return [`The mailbox owner is ${[...names].map(quotedLine).join(' or ')}. Minutes may use the first name alone.`]
}

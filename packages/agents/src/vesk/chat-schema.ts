import { TRIAGE_CATEGORIES } from '@tolvane/core/repos/agents/classification.ts'
import { MEMORY_CATEGORIES, MEMORY_CONFIDENCES } from '@tolvane/core/repos/agents/memory.ts'
import type { JsonSchema } from '@tolvane/providers/provider.ts'
import { strictObject } from '../prompt/strict-schema.ts'
import { PROPOSAL_KINDS, SNOOZE_DAYS } from './proposal-kinds.ts'

/** Only some kinds use it. */
function argument(description: string): JsonSchema {
  return { type: ['string', 'null'], description: `${description} Null for every other kind.` }
}

const PROPOSAL_PROPERTIES = {
  kind: {
    type: 'string',
    enum: PROPOSAL_KINDS,
    description: `What this offers to do.
remember_rule: write a standing instruction that steers every agent on every future thread.
remember_fact: record something true about how they work, which agents weigh but do not obey.
refile: move the thread to another triage category.
hide: take the thread off their screens as never-work.
snooze: put the thread down until a day.
complete: mark the thread as dealt with.
mark_unread: show the thread as unread again, in this application only.
new_task: write a task by hand.
draft_reply: have the Drafter write a reply on the thread.
find_tasks: have the Tasker read the thread.
update_task_details: replace the current task's working details.
add_task_note: append a result, a decision, an update or a blocker to the task's timeline.
set_task_owner: assign the current task, or give it back to the user.
set_task_due: set or clear the current task's due date.
complete_task: mark the current task as done.
reopen_task: put the current completed task back into active work.`,
  },
  label: {
    type: 'string',
    description:
      'What the button says: imperative, specific, under 60 characters. It is read on its own, away from your answer, so never a bare assent such as OK.',
  },
  text: argument('remember_rule: the instruction, as one sentence in the user’s voice.'),
  statement: argument('remember_fact: one fact, stated plainly, which stands on its own away from the thread.'),
  category: argument(
    `refile: one of ${TRIAGE_CATEGORIES.join(', ')}. remember_fact: one of ${MEMORY_CATEGORIES.join(', ')}.`,
  ),
  confidence: argument(`remember_fact: one of ${MEMORY_CONFIDENCES.join(', ')}.`),
  reason: argument(
    'refile: one sentence on why the thread belongs there. It replaces the Reviewer’s own reasoning on the thread, and is read later to explain the move.',
  ),
  until: argument(`snooze: one of ${SNOOZE_DAYS.join(', ')}.`),
  title: argument('new_task: what is to be done, as a short imperative.'),
  owner: argument(
    'new_task: who owes it, as a name that appears in the thread, or null for the user. set_task_owner: the new owner, or null to give it back to the user.',
  ),
  due_at: argument(
    'new_task: an ISO date, only when the thread states one. set_task_due: the new ISO date, or null to clear it. Never invent a deadline: a wrong date drives the overdue count, and in the end the Chaser.',
  ),
  details: argument(
    'update_task_details: the complete replacement of the task’s working details, which carries forward the useful existing context, or null to clear them. A result or a progress update belongs in add_task_note instead.',
  ),
  note_body: argument(
    'add_task_note: one self-contained progress update, decision, result, answer or blocker. It is appended and erases nothing.',
  ),
  draft_instructions: argument(
    'draft_reply: the exact position, facts to emphasise, question to ask or tone that the user asked for, self-contained and faithful to the request, or null when they asked only for a reply.',
  ),
}

/** Flat, and with one list of words only: so the same record comes back from a route that gets the schema as text. */
export const CHAT_SCHEMA = strictObject({
  reply: {
    type: 'string',
    description:
      'The answer, as concise readable text. Answer the question asked first. Short paragraphs, separated by blank lines. A short bullet list for distinct options, steps or capabilities. Simple bold emphasis is supported; tables, HTML and code fences are not. Never say that something has been done: say what would be done, and let the buttons carry it.',
  },
  proposals: {
    type: 'array',
    items: strictObject(PROPOSAL_PROPERTIES),
    description:
      'The changes that you offer, 8 at most, or an empty array when the question only wanted an answer. Most turns want none. Offer an action only when it is asked for or is the obvious next step. A request may need several coordinated changes of a task, each an operation of its own. Never pad with unrelated work.',
  },
})

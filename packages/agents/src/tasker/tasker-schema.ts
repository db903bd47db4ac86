/*
 * Describes the answer that the model has to give, once for a single thread and once for a batch,
 * both from the same definition of a task list. `Tasker.ask` sends the one that fits its message.
 * The field names are those that `coerceList` and `coerce` read, so a rename has to be made on
 * both sides.
 */
import { strictList, strictObject } from '../prompt/strict-schema.ts'

/**
 * Bare properties, so that the batch can put them beside a thread number. The 80 characters are
 * only asked for: `coerce` clips at 140, so a title of 100 still comes through whole.
 */
const TASKS = {
  tasks: {
    type: 'array',
    description: 'The commitments in the thread. An empty array is correct and common. Never pad it to look useful.',
    items: strictObject({
      title: {
        type: 'string',
        description:
          'The action, as an instruction that names the specific thing to be done. Not a restatement of the subject line, and not a bare request to reply to someone. Under 80 characters.',
      },
      owner: {
        type: ['string', 'null'],
        description:
          'The name of the person who owes the work, exactly as the thread writes it. Null when the mailbox owner owes it, which is the common case. Never guess a delegate: work that the thread does not clearly give to someone else is the owner’s.',
      },
      due_at: {
        type: ['string', 'null'],
        description:
          'An ISO 8601 date or date-time when the thread states or clearly implies a deadline, otherwise null. A date alone unless a time is actually stated. Vague words (soon, as soon as possible, at your earliest convenience) are not dates.',
      },
      needs_decision: {
        type: 'boolean',
        description:
          'True only for a judgement call that is reserved to the mailbox owner: approving an exception, choosing between options, committing money above a threshold. False for work with an obvious method, however important.',
      },
      confidence: {
        type: 'number',
        description:
          '0 to 1: how sure you are that this is a real, discrete commitment that someone has undertaken, or a decision that waits for the mailbox owner. Below the floor it is discarded, which is right for a maybe.',
      },
      evidence: {
        type: 'string',
        description:
          'The sentence of the thread that states the commitment, quoted or closely paraphrased. Without one there is no task.',
      },
    }),
  },
}

export const EXTRACT_SCHEMA = strictObject(TASKS)

/**
 * `Tasker.entriesOf` reads the list under this very name, `extractions`. The order is free because
 * each entry carries its thread's number.
 */
export const EXTRACT_BATCH_SCHEMA = strictList(
  'extractions',
  'Exactly one entry for each thread given, in any order, also for threads without commitments (an empty tasks array). Never leave a thread out, and never merge two.',
  'thread',
  TASKS,
)

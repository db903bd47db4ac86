import { strictList, strictObject } from '../prompt/strict-schema.ts'

const NUDGE_PROPERTIES = {
  should_nudge: {
    type: 'boolean',
    description:
      'True when a follow-up is worth sending. False when the thread shows that the work already arrived, when the owner has given a new date that has not passed, or when the task looks stale rather than outstanding. False is a good answer: chasing something already delivered is worse than not chasing.',
  },
  intent: { type: 'string', description: 'One short line that names the person and the thing to chase.' },
  body: {
    type: 'string',
    description:
      'The nudge as plain text, one or two sentences that ask for the thing and give a date. No greeting boilerplate, no apology for chasing, no markdown and no signature, because the application adds the user’s signature when it sends. The empty string when should_nudge is false.',
  },
  confidence: {
    type: 'number',
    description:
      '0 to 1: how sure you are that the nudge is worth sending and aimed at the right person. Below the floor it is discarded rather than shown.',
  },
  skipped_because: {
    type: 'string',
    description: 'When should_nudge is false, one line that says why. Otherwise the empty string.',
  },
}

export const NUDGE_SCHEMA = strictObject(NUDGE_PROPERTIES)

export const NUDGE_BATCH_SCHEMA = strictList(
  'nudges',
  'Exactly one entry for each task given, in any order, also for the tasks that you decline (should_nudge false, with a reason). Never leave one out.',
  'task',
  NUDGE_PROPERTIES,
)

import { strictList, strictObject } from '../prompt/strict-schema.ts'

const REPLY_PROPERTIES = {
  should_draft: {
    type: 'boolean',
    description:
      'True when a reply is worth writing. False when the thread wants none from the user: the last word is already theirs, there is nobody to answer, or an honest reply needs facts that the thread lacks. False is a good answer. A generic holding reply is not.',
  },
  intent: {
    type: 'string',
    description:
      'One short line that says what the reply does: an objection, an approval, a request for information. Not a summary of the thread.',
  },
  subject: {
    type: ['string', 'null'],
    description:
      'Only when the reply needs a subject other than the thread’s. Null keeps the thread’s, which is almost always right.',
  },
  body: {
    type: 'string',
    description:
      'The reply as plain text in the user’s voice, two to five sentences or just one, with no markdown, no HTML, no subject line and no signature block. The empty string when should_draft is false.',
  },
  confidence: {
    type: 'number',
    description:
      '0 to 1: how sure you are that the reply says what the user would say. Below the floor it is discarded, and an unsure fluent draft is worse than none.',
  },
  skipped_because: {
    type: ['string', 'null'],
    description:
      'When should_draft is false, one line that says why, read by a person who judges this agent. Otherwise null.',
  },
}

export const DRAFT_SCHEMA = strictObject(REPLY_PROPERTIES)

export const DRAFT_BATCH_SCHEMA = strictList(
  'drafts',
  'Exactly one entry for each thread given, in any order, also for the threads that you decline (should_draft false, with a reason). Never leave a thread out, and never merge two.',
  'thread',
  REPLY_PROPERTIES,
)

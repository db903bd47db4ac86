import { TRIAGE_CATEGORIES } from '@tolvane/core/repos/agents/classification.ts'
import { strictList, strictObject } from '../prompt/strict-schema.ts'

const JUDGEMENT = {
  urgency_score: {
    type: 'integer',
    description:
      '0 to 100: how urgently this thread needs the user personally. 90 and above means that money or coverage is at stake today. Below 30 means that it does not need them at all.',
  },
  category: {
    type: 'string',
    enum: TRIAGE_CATEGORIES,
    description:
      'needs_decision: only they can choose, and something of weight turns on it, such as money or coverage. needs_reply: a response is needed, but no judgement. waiting: parked on someone else, nothing to do yet. fyi: worth knowing, no action. untracked: bulk, marketing or automated mail with nothing to track.',
  },
  confidence: {
    type: 'number',
    description:
      '0 to 1: how sure you are of the category. Be honest: below 0.7 the thread is held for the user, which is right for mail that is genuinely ambiguous.',
  },
  reasoning: {
    type: 'string',
    description:
      'One sentence that names the concrete stake: the amount, the deadline, the clause or the person who waits. Not a restatement of the subject.',
  },
  reply_by: {
    type: ['string', 'null'],
    description:
      'An ISO-8601 date or date-time by which a reply is due, if the thread states or clearly implies one, otherwise null. A date alone unless a time is actually stated. Never invent one.',
  },
  safety: {
    type: 'boolean',
    description:
      'True only for a genuine matter of safety, injury, workers compensation or regulatory compliance: an incident or near miss, an inspection or order, a hazard or recall, contact from a labour or technical-standards regulator, a workers-compensation claim. This flag reaches the user through quiet hours at night, so a false positive wakes somebody and a false negative buries an incident. Judge the subject matter, not the urgency: a closed-out incident report is safety, a rush freight quote is not, and safety equipment offered for sale is ordinary commerce.',
  },
  matched_notification_rule_ids: {
    type: 'array',
    items: { type: 'string' },
    description:
      'The ids of the dedicated notification rules in the prompt that this thread clearly matches. Empty when none matches. Never an invented id, and never any other id.',
  },
}

export const CLASSIFY_SCHEMA = strictObject(JUDGEMENT)

export const CLASSIFY_BATCH_SCHEMA = strictList(
  'classifications',
  'Exactly one entry for each thread given, in any order. Never merge two threads into one entry, and never leave a thread out.',
  'thread',
  JUDGEMENT,
)

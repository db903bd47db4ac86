import { strictList, strictObject } from '../prompt/strict-schema.ts'

const ROUTE_PROPERTIES = {
  branch: {
    type: ['string', 'null'],
    description:
      'The company location that the thread is about: a city or site name, as the thread writes it. Null when it concerns no particular location, which is common: head-office mail, a supplier’s list that covers every site, general matters. One branch only: of two sites the one that the thread is mostly about, and null when it is evenly about several.',
  },
  vendor: {
    type: ['string', 'null'],
    description:
      'The outside organisation that the thread is with: a supplier, carrier, customer or agency. By the organisation’s name and not the sender’s, so a person who writes from a supplier’s mail domain is filed under the supplier. Null for internal mail between colleagues.',
  },
  confidence: {
    type: 'number',
    description:
      '0 to 1, for both labels together. Below the floor the thread is left unlabelled, which is an acceptable outcome, while a wrong label hides a thread in the wrong queue.',
  },
}

export const SORT_SCHEMA = strictObject(ROUTE_PROPERTIES)

export const SORT_BATCH_SCHEMA = strictList(
  'routes',
  'Exactly one entry for each thread given, in any order, also for threads with neither label (both null). Never leave one out.',
  'thread',
  ROUTE_PROPERTIES,
)

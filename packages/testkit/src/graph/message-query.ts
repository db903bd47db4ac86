/*
 * Answers a list request by narrowing and sorting message records according to the query's
 * parameters. There are two separate routes. Without a search, the filter is turned into a
 * predicate, and what passes is then sorted. With a search, neither filter nor order may be given,
 * and the newest hits come back up to a limit. Filters and searches are matched against a few
 * fixed forms, and anything else throws, so that a test can't go on with a wrong list.
 */
import { UnknownRequest } from '../loopback-service.ts'
import { newestFirst } from './fake-mailbox.ts'
import { Refusal } from './graph-answers.ts'
import type { GraphRecord } from './message-record.ts'

/**
 * Caps searches only. A filtered or plain list comes back whole.
 */
const MAX_FOUND = 1000

/** What the service finds in a list of messages, in its order. */
export function queried(messages: readonly GraphRecord[], query: URLSearchParams): GraphRecord[] {
  // A parameter that isn't there gives null, but an empty one gives '' and counts as given:
  // "$search=" takes the search route and fails on its syntax.
  const search = query.get('$search')
  const filter = query.get('$filter')
  const order = query.get('$orderby')
  // The filter is read before the order is checked, so an unknown filter is reported first.
  // filter() also makes a new array, which matters because ordered() sorts in place.
  if (search === null) return ordered(messages.filter(filterOf(filter)), order, filter)
  if (filter !== null || order !== null) {
    throw new Refusal(400, 'SearchWithOrderBy', "'$search' can't be combined with '$filter' or '$orderby'.")
  }
  // Sorted before the cut, so that the oldest hits are the ones that drop out.
  return newestFirst(messages.filter(searchOf(search))).slice(0, MAX_FOUND)
}

function ordered(messages: GraphRecord[], order: string | null, filter: string | null): GraphRecord[] {
  const [field = '', direction = 'asc'] = (order ?? 'receivedDateTime desc').split(' ')
  // A sort order goes with a filter only if the filter begins with the same field.
  // "receivedDateTime desc" goes with "receivedDateTime ge ...", but not with "conversationId eq
  // ...". Without an explicit order, each known filter is fine, and the newest come first.
  if (order !== null && filter !== null && !filter.startsWith(`${field} `)) {
    const message = 'The restriction or sort order is too complex for this operation.'
    throw new Refusal(400, 'InefficientFilter', message)
  }
  // Values are compared as text. That puts times in the right order as long as they share one UTC
  // format.
  const textOf = (message: GraphRecord) => String(message[field as keyof GraphRecord])
  const sign = direction === 'desc' ? -1 : 1
  return messages.sort((a, b) => sign * textOf(a).localeCompare(textOf(b)))
}

function filterOf(filter: string | null): (message: GraphRecord) => boolean {
  if (filter === null) return () => true
  // Collects the quoted values in the order in which they stand. A doubled quote inside one means
  // a single quote: 'O''Neil' becomes O'Neil.
  const texts = [...filter.matchAll(/'((?:[^']|'')*)'/g)].map(([, text]) => text?.replaceAll("''", "'"))
  if (/^conversationId eq '([^']|'')*'$/.test(filter)) return (message) => message.conversationId === texts[0]
  if (/^singleValueExtendedProperties\/Any\(ep: ep\/id eq '.*' and ep\/value eq '.*'\)$/.test(filter)) {
    const [id, value] = texts
    // Id and value have to match on the same property. Two properties that each fit by half don't
    // count.
    return (message) => message.singleValueExtendedProperties.some((each) => each.id === id && each.value === value)
  }
  // A filter that doesn't match leaves an empty array, so field is undefined and the code falls
  // through to the error below.
  const [, field, since = ''] =
    /^(lastModifiedDateTime|receivedDateTime) ge (\d{4}-\d\d-\d\dT\d\d:\d\d:\d\dZ)$/.exec(filter) ?? []
  // Text comparison works because both sides are UTC times in whole seconds. With fractions it
  // would not: "." sorts before "Z", so 09:00:00.500Z would count as earlier than 09:00:00Z. A
  // message from exactly the given second is included.
  if (field) return (message) => String(message[field as keyof GraphRecord]) >= since
  throw new UnknownRequest(400, 'ErrorInvalidUrlQueryFilter', `The fake doesn't know the filter "${filter}".`)
}

/** Words and "whole phrases", all of which have to be there. */
function searchOf(search: string): (message: GraphRecord) => boolean {
  // The whole search has to stand in double quotes and can't be empty. Quotes and backslashes
  // inside it need a backslash before them.
  if (!/^"(?:[^"\\]|\\["\\])+"$/.test(search)) {
    throw new UnknownRequest(400, 'BadRequest', `Syntax error: character '"' is not valid in '${search}'.`)
  }
  // Takes off the outer quotes first, then the escapes, so that the quotes left over mark phrases.
  // "\"pallet racking\" deals" becomes "pallet racking" deals, and is then split into the phrase
  // pallet racking and the word deals.
  const text = search.slice(1, -1).replace(/\\(.)/g, '$1').toLowerCase()
  const wanted = [...text.matchAll(/"([^"]+)"|([^"\s]+)/g)].map(([, phrase, word]) => phrase ?? word ?? '')
  return ({ subject, body, from }) => {
    // The line breaks keep the end of one field and the start of the next from forming a word
    // together. A missing sender adds only empty lines. Matching is by substring, so "rack" also
    // finds "racking".
    const found = [subject, body.content, from?.emailAddress.name, from?.emailAddress.address].join('\n').toLowerCase()
    return wanted.every((each) => found.includes(each))
  }
}

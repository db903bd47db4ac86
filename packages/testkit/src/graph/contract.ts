/*
 * Holds each request against the contract in contract.json and throws an `UnknownRequest` at the
 * first thing that the contract doesn't have. `knownRequest` finds the endpoint by method and
 * path, checks the query options against the type that it returns, then checks the body. Values
 * are checked recursively: `checkValue` deals with collections, primitives and enums, and passes
 * objects to `checkFields`, which calls it again for every field. Inheritance matters throughout,
 * so fields are looked up along the chain from `basesOf`. `checkUpdate` stands apart, because it
 * needs to know whether the message is a draft.
 */
import { UnknownRequest } from '../loopback-service.ts'
import contract from './contract.json' with { type: 'json' }

/** What the contract says of one request that it knows. */
export interface KnownRequest {
  /** The fields that are asked for. Null: those that the service gives by itself. */
  readonly select: ReadonlySet<string> | null
  /** The body, with the parameters of an action under the names that the contract has for them. */
  readonly body: Readonly<Record<string, unknown>>
}

interface Endpoint {
  readonly method: string
  readonly path: string
  readonly query?: readonly string[]
  readonly body?: string
  readonly returns?: string
}

interface Type {
  readonly base?: string
  readonly abstract?: boolean
  readonly properties: Fields
  readonly navigation?: Fields
}

type Fields = Readonly<Record<string, string>>

const ENDPOINTS: readonly Endpoint[] = contract.requests
const TYPES = contract.types as unknown as Readonly<Record<string, Type>>
const ENUMS = contract.enums as Readonly<Record<string, readonly string[]>>
const ACTIONS = contract.operations as unknown as Readonly<Record<string, Record<string, { parameters: Fields }>>>

/** Reads a request as the contract has it. Whatever that doesn't know is an `UnknownRequest`. */
export function knownRequest(
  method: string,
  segments: readonly string[],
  query: URLSearchParams,
  body: unknown,
): KnownRequest {
  const endpoint = endpointOf(method, segments)
  const returns = itemType(endpoint.returns ?? '')
  for (const [option, value] of query) {
    if (!endpoint.query?.includes(option)) {
      throw new UnknownRequest(400, 'BadRequest', `The query option '${option}' is not known for ${endpoint.path}.`)
    }
    checkOption(option, value, returns)
  }
  const select = query.get('$select')
  // Casts are dropped from the set, so "microsoft.graph.fileAttachment/contentId" is kept as plain
  // "contentId". An absent `$select` stays null and doesn't become an empty set.
  return {
    select: select === null ? null : new Set(select.split(',').map(withoutCast)),
    body: knownBody(endpoint, segments.at(-1) ?? '', body),
  }
}

/** Some fields can be changed only as long as a message is a draft. */
export function checkUpdate(fields: object, isDraft: boolean): void {
  const allowed = contract.updatable.message
  const draftsOnly = contract.updatable['message, drafts only']
  for (const field of Object.keys(fields)) {
    // A field has to be in the general list in either case; the list for drafts only narrows that
    // further. So `isRead` passes on a received message, while `subject` passes on a draft alone.
    if (allowed.includes(field) && (isDraft || !draftsOnly.includes(field))) continue
    throw new UnknownRequest(400, 'ErrorInvalidPropertySet', `Set action is invalid for property. (${field})`)
  }
}

function endpointOf(method: string, segments: readonly string[]): Endpoint {
  // Paths begin with a slash, so splitting one gives an empty first part: "/me/messages/{id}" has
  // four parts for three segments. Without the length check, `leadsTo` would also accept longer
  // paths that merely begin this way.
  const atPath = ENDPOINTS.filter(
    ({ path }) => path.split('/').length === segments.length + 1 && leadsTo(path, segments),
  )
  const found = atPath.find((endpoint) => endpoint.method === method)
  if (found) return found
  if (atPath[0]) throw new UnknownRequest(405, 'BadRequest', `${method} is not allowed on ${atPath[0].path}.`)
  // Finds the first segment at which no path goes on. For "me/mailbox", "me" still leads somewhere
  // and "me/mailbox" doesn't, so "mailbox" is named. If every segment leads on but no path ends
  // here, the index is -1, and `at(-1)` names the last segment.
  const unknown = segments.findIndex((_, at) => !ENDPOINTS.some(({ path }) => leadsTo(path, segments.slice(0, at + 1))))
  throw new UnknownRequest(400, 'BadRequest', `Resource not found for the segment '${segments.at(unknown)}'.`)
}

function leadsTo(path: string, segments: readonly string[]): boolean {
  const parts = path.slice(1).split('/')
  return segments.every((segment, at) => parts[at] === '{id}' || parts[at] === segment)
}

function checkOption(option: string, value: string, type: string): void {
  if (option === '$select') for (const field of value.split(',')) checkSelected(type, field)
  if (option === '$orderby') for (const term of value.split(',')) checkSelected(type, term.trim().split(' ')[0] ?? '')
  // Written as a negated range so that text that is no number is refused too: it becomes NaN, for
  // which both comparisons are false.
  if (option === '$top' && !(Number(value) >= 1 && Number(value) <= 1000)) {
    throw new UnknownRequest(400, 'BadRequest', `The limit of '1000' for Top query has been exceeded: ${value}.`)
  }
}

/** A field counts for its own type. To ask for one of a type built on it takes a cast, as "microsoft.graph.type/field". */
function checkSelected(type: string, field: string): void {
  const [, cast] = /^microsoft\.graph\.(\w+)\//.exec(field) ?? []
  // A cast may only lead to the type itself or to one built on it. On attachments a cast to
  // fileAttachment holds; on messages it is refused, and the error names the cast rather than the
  // field.
  const isCast = cast !== undefined && basesOf(cast).includes(type)
  const name = withoutCast(field)
  if (cast !== undefined && !isCast) throw unknownField(cast, type)
  if (!basesOf(cast ?? type).some((each) => TYPES[each]?.properties[name])) throw unknownField(name, cast ?? type)
}

const withoutCast = (field: string) => field.replace(/^microsoft\.graph\.\w+\//, '')

function unknownField(field: string, type: string): UnknownRequest {
  const message = `Could not find a property named '${field}' on type 'microsoft.graph.${type}'.`
  return new UnknownRequest(400, 'RequestBroker--ParseUri', message)
}

/** The type and all that it is built on. */
function basesOf(type: string): string[] {
  const base = TYPES[type]?.base
  return base === undefined ? [type] : [type, ...basesOf(base)]
}

function itemType(type: string): string {
  return /^Collection\((.+)\)$/.exec(type)?.[1] ?? type
}

function knownBody(endpoint: Endpoint, action: string, body: unknown): Readonly<Record<string, unknown>> {
  // An action has no body type of its own. Its parameters are listed under its name, which is the
  // last segment of the path.
  if (endpoint.body === 'operations') return parametersOf(action, body)
  const given = body ?? {}
  if (endpoint.body !== undefined) checkValue(endpoint.body, given, 'body')
  else if (Object.keys(given).length > 0) throw unknownContent(`${endpoint.method} ${endpoint.path} takes no body.`)
  return given as Record<string, unknown>
}

function parametersOf(action: string, body: unknown): Readonly<Record<string, unknown>> {
  const owner = Object.values(ACTIONS).find((actions) => actions[action])
  const known = Object.entries(owner?.[action]?.parameters ?? {})
  const given = Object.entries(body ?? {}).map(([name, value]) => {
    // Names match in any case, but the result carries the contract's spelling, so "DestinationId"
    // comes out as "destinationId" and later code needs to look for one name only.
    const parameter = known.find(([each]) => each.toLowerCase() === name.toLowerCase())
    if (!parameter) throw unknownContent(`The parameter '${name}' does not exist on '${action}'.`)
    checkValue(parameter[1], value, name)
    return [parameter[0], value]
  })
  return Object.fromEntries(given)
}

const isWhole = (value: unknown) => Number.isInteger(value)
const isText = (value: unknown) => typeof value === 'string'

const PRIMITIVES: Readonly<Record<string, (value: unknown) => boolean>> = {
  String: isText,
  Boolean: (value) => typeof value === 'boolean',
  Int32: isWhole,
  Int64: isWhole,
  DateTimeOffset: (value) => isText(value) && !Number.isNaN(Date.parse(String(value))),
  Binary: (value) => isText(value) && /^[A-Za-z0-9+/]*=*$/.test(String(value)),
}

function checkValue(type: string, value: unknown, name: string): void {
  // Null passes for any type, at any depth, before its type is looked at.
  if (value === null) return
  const item = itemType(type)
  if (item !== type) {
    if (!Array.isArray(value)) throw wrongType(type, name)
    for (const each of value) checkValue(item, each, name)
    return
  }
  // Falls through from primitive to enum to object: `isOneOf` gives undefined for a type without
  // enum names, and only then is the value checked as an object.
  const isPrimitive = PRIMITIVES[type] ?? isOneOf(ENUMS[type])
  if (isPrimitive) {
    if (!isPrimitive(value)) throw wrongType(type, name)
    return
  }
  if (typeof value !== 'object' || Array.isArray(value)) throw wrongType(type, name)
  checkFields(type, value as Record<string, unknown>, name)
}

function isOneOf(names: readonly string[] | undefined) {
  return names && ((value: unknown) => names.some((each) => each.toLowerCase() === String(value).toLowerCase()))
}

function checkFields(declared: string, value: Readonly<Record<string, unknown>>, name: string): void {
  // A value may name a narrower type than the declared one, as "#microsoft.graph.fileAttachment"
  // does where an attachment is expected. It has to be built on the declared type, and its own
  // fields then count as well.
  const type = String(value['@odata.type'] ?? declared).replace('#microsoft.graph.', '')
  if (!basesOf(type).includes(declared)) throw wrongType(declared, name)
  // An abstract type can't be created as such, so an attachment with nothing but a name is refused
  // until it says which kind it is.
  if (!TYPES[type] || TYPES[type].abstract) throw unknownContent(`'${name}' has to name its type.`)
  for (const [field, content] of Object.entries(value)) {
    if (field === '@odata.type') continue
    // Types without the field add nothing to the list, so the first entry is the declaration
    // nearest to the value's own type.
    const known = basesOf(type).flatMap(
      (each) => TYPES[each]?.properties[field] ?? TYPES[each]?.navigation?.[field] ?? [],
    )
    if (!known[0]) throw unknownContent(`The property '${field}' does not exist on type 'microsoft.graph.${type}'.`)
    checkValue(known[0], content, field)
  }
}

function wrongType(type: string, name: string): UnknownRequest {
  return unknownContent(`Cannot convert the value of '${name}' to the expected type '${type}'.`)
}

const unknownContent = (message: string) => new UnknownRequest(400, 'RequestBodyRead', message)

/*
 * Checks a request against the published description in `contract.json` and turns it into a
 * `GmailCall`. `knownCall` finds the operation by method and path, then checks the query, takes an
 * upload apart and walks through the body's fields. `checkScope` is a separate step, for the
 * caller to take once it knows the grant. The kind of error tells the cases apart:
 * `UnknownRequest` for what the contract doesn't have, `TooLarge` for size, `Refusal` for a
 * missing scope.
 */
import { Refusal, UnknownRequest } from '../loopback-service.ts'
import contract from './contract.json' with { type: 'json' }
import { readFields } from './fields.ts'

/** One request that Gmail understands. */
export interface GmailCall {
  /** Gmail's own name for what is asked, such as "messages.get". */
  readonly operation: string
  /** The ids in the path. */
  readonly ids: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  readonly body: Readonly<Record<string, unknown>>
  /** A mail that was handed over as it is, beside the body. */
  readonly upload: Buffer | null
}

/**
 * `body` and `returns` name entries of `TYPES`, and `query` gives each option its type. `upload`
 * is a second path for the same operation.
 */
interface Operation {
  readonly operation: string
  readonly method: string
  readonly path: string
  readonly query?: Readonly<Record<string, string>>
  readonly body?: string
  readonly upload?: string
  readonly uploadMaxBytes?: number
  readonly returns: string | null
  readonly scopes: readonly string[]
}

/**
 * Maps a field's name to its type; a type that ends in `[]` is a list.
 */
type Fields = Readonly<Record<string, string>>

// A description as its makers publish it: every member may be missing.
const OPERATIONS = contract.operations as readonly Operation[]
const TYPES = contract.types as Readonly<Record<string, Fields>>
const ENUMS = contract.enums as Readonly<Record<string, readonly string[]>>

/** What a request in JSON may weigh. */
const MAX_JSON_BYTES = 5_000_000

const SCOPE_PREFIX = 'https://www.googleapis.com/auth/gmail.'
const FULL_ACCESS = 'https://mail.google.com/'

/** Reads a request as the contract has it. Whatever that doesn't know is an `UnknownRequest`. */
export function knownCall(method: string, url: URL, content: Buffer, contentType: string): GmailCall {
  // The first operation that fits wins, so the order in the contract decides between two that do.
  const found = OPERATIONS.flatMap((operation) => matched(operation, method, url) ?? [])[0]
  if (!found) throw new UnknownRequest(404, 'notFound', 'Not Found')
  const { operation, ids, isUpload } = found
  checkQuery(operation, url.searchParams, isUpload)
  const [json, upload] = isUpload ? uploaded(content, contentType) : [content, null]
  // Without an `uploadMaxBytes` the limit is 0, and a mail of one byte is already too large.
  if (json.length > MAX_JSON_BYTES || (upload?.length ?? 0) > (operation.uploadMaxBytes ?? 0)) throw new TooLarge()
  const body = json.length > 0 ? JSON.parse(json.toString()) : {}
  if (operation.body) checkValue(operation.body, body, operation.body)
  else if (json.length > 0) throw unknown(`${operation.operation} takes no body`)
  return { operation: operation.operation, ids, query: url.searchParams, body, upload }
}

/** Gmail says it in HTML. */
export class TooLarge extends Error {}

export function checkScope(operation: string, granted: string): void {
  // Shortens the granted scopes to the names that the contract uses: one that ends in
  // `gmail.modify` becomes `modify`. One scope in common is enough.
  const names = granted.split(' ').map((scope) => (scope === FULL_ACCESS ? 'full' : scope.replace(SCOPE_PREFIX, '')))
  const { scopes = [] } = OPERATIONS.find((each) => each.operation === operation) ?? {}
  if (scopes.some((scope) => names.includes(scope))) return
  throw new Refusal(403, 'insufficientPermissions', 'Request had insufficient authentication scopes.')
}

function matched(operation: Operation, method: string, url: URL) {
  if (operation.method !== method) return null
  const isUpload = url.pathname.startsWith('/upload/')
  const [template = ''] = (isUpload ? operation.upload : operation.path)?.split('?') ?? []
  const wanted = template.split('/')
  // Splits before it decodes, so an encoded slash within an id doesn't make two segments of it.
  const given = url.pathname.split('/').map(decodeURIComponent)
  const isSame = wanted.length === given.length && wanted.every((name, at) => /^\{/.test(name) || name === given[at])
  if (!isSame) return null
  const ids = wanted.flatMap((name, at) => (/^\{/.test(name) ? [[name.slice(1, -1), given[at] ?? '']] : []))
  return { operation, ids: Object.fromEntries(ids) as Record<string, string>, isUpload }
}

function checkQuery({ operation, query, returns }: Operation, given: URLSearchParams, isUpload: boolean): void {
  const known: Fields = { ...contract.queryOfAll, ...query, ...(isUpload && { uploadType: 'string' }) }
  // `keys()` repeats a name that was given twice; the set checks it once, with all its values.
  for (const name of new Set(given.keys())) {
    const type = known[name]
    const values = given.getAll(name)
    if (!type) throw unknown(`${operation} has no query option "${name}"`)
    if (values.length > 1 && !type.endsWith('[]')) throw unknown(`"${name}" can be given once`)
    for (const value of values) if (!isWritten(type, name, value)) throw unknown(`"${value}" is no ${name}`)
  }
  const fields = given.get('fields')
  // An operation that returns nothing has no type to look in, so naming a field is refused.
  if (fields !== null) checkFields(readFields(fields), returns ?? '')
}

function isWritten(type: string, name: string, value: string): boolean {
  if (type === 'number') return /^\d+$/.test(value)
  if (type === 'boolean') return value === 'true' || value === 'false'
  // Other types, lists among them, are held only to an enum of the option's name. Without one,
  // whatever is written passes.
  return ENUMS[name]?.includes(value) ?? true
}

function checkFields(fields: ReturnType<typeof readFields>, type: string): void {
  for (const [name, inner] of fields) {
    const known = TYPES[type]?.[name]
    if (!known) throw unknown(`"${name}" is no field of ${type}`)
    // For `payload(body,text)` this goes on with the type of `payload` and looks for `body` and
    // `text` there.
    if (inner) checkFields(inner, known.replace('[]', ''))
  }
}

function checkValue(type: string, value: unknown, name: string): void {
  if (type.endsWith('[]')) {
    if (!Array.isArray(value)) throw unknown(`${name} is no list`)
    for (const each of value) checkValue(type.slice(0, -2), each, name)
    return
  }
  const fields = TYPES[type]
  // A type without fields is a plain one, compared with `typeof`: 7 is no `string`.
  if (!fields) {
    const isKnown = typeof value === type && (ENUMS[name]?.includes(String(value)) ?? true)
    if (!isKnown) throw unknown(`${JSON.stringify(value)} is no ${name}`)
    return
  }
  if (typeof value !== 'object' || value === null || Array.isArray(value)) throw unknown(`${name} is no ${type}`)
  // Only the fields that were given are checked. One that is missing is not refused.
  for (const [field, content] of Object.entries(value)) {
    if (!fields[field]) throw unknown(`${type} has no field "${field}"`)
    // An enum for this type's field goes before one that is listed under the field's name alone.
    checkValue(fields[field], content, ENUMS[`${type}.${field}`] ? `${type}.${field}` : field)
  }
}

/** The two parts of a multipart upload: the body's JSON and the mail. */
function uploaded(content: Buffer, contentType: string): [json: Buffer, mail: Buffer] {
  const boundary = /^multipart\/related;\s*boundary="?([^";]+)/i.exec(contentType)?.[1]
  if (!boundary) throw unknown('an upload is multipart/related')
  const delimiter = `--${boundary}`
  // Starts behind the first delimiter, which has to open the content, and so finds the second.
  const mailStart = content.indexOf(delimiter, delimiter.length)
  const end = content.indexOf(`\r\n${delimiter}--`, mailStart)
  if (mailStart < 0 || end < 0) throw unknown('an upload has two parts')
  // The 2 stands for a line break, after the delimiter and before the next one. With the boundary
  // `x` the delimiter `--x` has 3 bytes, so the part starts at 5.
  const json = partOf(content.subarray(delimiter.length + 2, mailStart - 2), 'application/json')
  return [json, partOf(content.subarray(mailStart + delimiter.length + 2, end), 'message/rfc822')]
}

function partOf(part: Buffer, type: string): Buffer {
  const headEnd = part.indexOf('\r\n\r\n')
  // The header has to be spelled exactly like this, capitals included.
  if (!part.subarray(0, headEnd).includes(`Content-Type: ${type}`)) throw unknown(`an upload has a part of ${type}`)
  return part.subarray(headEnd + 4)
}

const unknown = (problem: string) => new UnknownRequest(400, 'invalidArgument', `Invalid request: ${problem}.`)

import { Refusal, type ServiceAnswer, UnknownRequest } from '../loopback-service.ts'
import type { KnownRequest } from './contract.ts'

export { Refusal }

/** One request as the service's endpoints see it. */
export interface GraphCall extends KnownRequest {
  readonly method: string
  /** Below the service's root, escapes resolved. */
  readonly segments: readonly string[]
  /** As it was asked for: links to further pages start with it. */
  readonly url: URL
  readonly prefer: string
  /** Lists end with a link to an empty page, which gives the same link again. */
  readonly hasEndlessLinks: boolean
}

export type GraphAnswer = ServiceAnswer

export const notFound = (code = 'ErrorItemNotFound') =>
  new Refusal(404, code, 'The specified object was not found in the store.')

/** For what the real service could do, and nobody has needed so far. */
export function notBuilt({ method, url }: GraphCall): UnknownRequest {
  return new UnknownRequest(501, 'NotImplemented', `The fake can't do that yet: ${method} ${url.pathname}${url.search}`)
}

/** One page of a list, with the link to the next. */
export function page<Item>(call: GraphCall, items: readonly Item[], show: (item: Item) => object): GraphAnswer {
  const { url, hasEndlessLinks } = call
  const size = Number(url.searchParams.get('$top') ?? 10)
  const start = Number(url.searchParams.get('$skip') ?? 0)
  const value = items.slice(start, start + size).map((item) => selected(call, show(item)))
  const isLast = start + size >= items.length
  if (isLast && !hasEndlessLinks) return { status: 200, body: { value } }
  const next = new URL(url)
  next.searchParams.set('$skip', String(isLast ? items.length : start + size))
  return { status: 200, body: { value, '@odata.nextLink': next.href } }
}

/** Fields without a value are left out, as the service does. */
export function selected({ select }: Pick<GraphCall, 'select'>, item: object): object {
  for (const field of select ?? []) {
    if (!(field in item)) throw new UnknownRequest(501, 'NotImplemented', `The fake holds no '${field}'.`)
  }
  return Object.fromEntries(
    Object.entries(item).filter(
      ([field, value]) => value !== undefined && (!select || field === 'id' || field[0] === '@' || select.has(field)),
    ),
  )
}

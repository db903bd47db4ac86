import { Refusal, type ServiceAnswer } from '../loopback-service.ts'

export { Refusal }

/** One request as the service's endpoints see it. */
export interface GraphCall {
  readonly method: string
  /** Below the service's root, escapes resolved. */
  readonly segments: readonly string[]
  /** As it was asked for: links to further pages start with it. */
  readonly url: URL
  readonly prefer: string
  readonly body: Record<string, unknown>
}

export type GraphAnswer = ServiceAnswer

export const notFound = () => new Refusal(404, 'ErrorItemNotFound', 'The specified object was not found in the store.')

/** One page of a list, with the link to the next. */
export function page<Item>(url: URL, items: readonly Item[], show: (item: Item) => object): GraphAnswer {
  const size = Number(url.searchParams.get('$top') ?? 10)
  const start = Number(url.searchParams.get('$skip') ?? 0)
  const value = items.slice(start, start + size).map((item) => selected(url.searchParams.get('$select'), show(item)))
  if (start + size >= items.length) return { status: 200, body: { value } }
  const next = new URL(url)
  next.searchParams.set('$skip', String(start + size))
  return { status: 200, body: { value, '@odata.nextLink': next.href } }
}

/** Fields without a value are left out, as the service does. */
export function selected(select: string | null, item: object): object {
  const fields = select?.split(',')
  return Object.fromEntries(
    Object.entries(item).filter(
      ([field, value]) =>
        value !== undefined && (!fields || field === 'id' || field[0] === '@' || fields.includes(field)),
    ),
  )
}

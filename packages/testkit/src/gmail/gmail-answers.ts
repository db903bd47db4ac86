import { Refusal, type ServiceAnswer } from '../loopback-service.ts'

/** One request as the service's endpoints see it. */
export interface GmailCall {
  readonly method: string
  /** Below the user's own root, escapes resolved. */
  readonly segments: readonly string[]
  readonly query: URLSearchParams
  readonly body: Record<string, unknown>
}

export const notFound = () => new Refusal(404, 'notFound', 'Requested entity was not found.')

export const invalid = (message: string) => new Refusal(400, 'invalidArgument', message)

export const answer = (body?: object): ServiceAnswer => ({ status: body ? 200 : 204, body })

/** One page of a list under its name, which is missing when nothing is in it. */
export function page(
  query: URLSearchParams,
  name: string,
  items: readonly object[],
  more: Record<string, unknown> = {},
): ServiceAnswer {
  const size = Math.min(Number(query.get('maxResults') ?? 100), 500)
  const start = Number(query.get('pageToken') ?? 0)
  const shown = items.slice(start, start + size)
  const nextPageToken = start + size < items.length ? String(start + size) : undefined
  return answer({ ...(shown.length > 0 && { [name]: shown }), nextPageToken, ...more })
}

/** Only the fields that were asked for, in Google's notation: "id,payload(headers,body)". */
export function selected(fields: string | null, item: object): object {
  if (fields === null) return item
  const wanted = new Map([...fields.matchAll(/(\w+)(?:\(([^)]*)\))?/g)].map(([, name, inner]) => [name, inner]))
  const kept = Object.entries(item).filter(([name]) => wanted.has(name))
  return Object.fromEntries(kept.map(([name, value]) => [name, selected(wanted.get(name) ?? null, value)]))
}

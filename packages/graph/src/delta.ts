import type { GraphClient } from './graph-client.ts'
import { EndlessFeedError, GraphError } from './graph-error.ts'
import type { GraphMessage, GraphPage } from './graph-records.ts'
import { folderPath } from './graph-requests.ts'
import { MESSAGE_SELECT, PREFER_HTML_BODY } from './message-reader.ts'

const MAX_PAGES = 2000
const MAX_RESTARTS = 5
const PAGE_SIZES = [50, 5]

/** A message that is new, the id and changed fields of a known one, or the id of one that left the folder. */
export type DeltaEntry = Partial<GraphMessage> & {
  readonly id: string
  readonly '@removed'?: unknown
}

export const isRemoved = (entry: DeltaEntry) => entry['@removed'] !== undefined

export interface DeltaPage {
  readonly entries: readonly DeltaEntry[]
  /** Where the walk goes on after this page, or the next walk after the last one. */
  readonly link: string
  readonly isLast: boolean
  /** The folder is listed from the beginning, and nothing before this page counts. */
  readonly startsOver: boolean
}

interface DeltaStart {
  readonly folderId: string
  readonly link?: string
  /** What the link leads to was refused before. So the link itself needn't be wrong, and nobody waits for it again. */
  readonly isStuck?: boolean
}

/** What changed in a folder since the link was given, or without one all that it holds. */
export async function* deltaPages(
  client: GraphClient,
  { folderId, link, isStuck = false }: DeltaStart,
): AsyncGenerator<DeltaPage> {
  const start = initialDeltaUrl(folderId)
  const first = link || start
  const get: GraphClient['get'] = (url, headers) =>
    isStuck && url === first ? client.getOnce(url, headers) : client.get(url, headers)
  const followed = new Set<string>()
  const seen = new Set<string>()
  let restarts = 0
  let pagesWithoutNews = 0
  for (let next: string | null = first; next; ) {
    let page: GraphPage<DeltaEntry> | undefined
    try {
      page = await readPage(get, next)
    } catch (error) {
      // A link can end in the middle of a long listing, too.
      const isLinkRefused = hasStatus(error, 410) || (next === link && !isStuck && hasStatus(error, 400))
      if (next === start || !isLinkRefused || ++restarts > MAX_RESTARTS) throw error
      next = start
      followed.clear()
      continue
    }
    const entries = page?.value ?? []
    if (entries.every(({ id }) => seen.has(id))) pagesWithoutNews++
    if (pagesWithoutNews > MAX_PAGES) {
      throw new EndlessFeedError(
        `Delta sync for folder ${folderId} exceeded ${MAX_PAGES} pages. Refusing to continue rather than loop indefinitely.`,
      )
    }
    for (const { id } of entries) seen.add(id)
    followed.add(next)
    const after: string | undefined = page?.['@odata.nextLink']
    // A link that repeats itself has nothing more to give now. Perhaps it has later.
    const isLast: boolean = after === undefined || followed.has(after)
    yield { entries, link: page?.['@odata.deltaLink'] ?? after ?? next, isLast, startsOver: next === start }
    next = isLast ? null : (after ?? null)
  }
}

/** A page with much text can take the service too long, so it is then asked for a small one. */
async function readPage(get: GraphClient['get'], link: string): Promise<GraphPage<DeltaEntry> | undefined> {
  const [usual, small] = PAGE_SIZES.map((size) => ({ Prefer: `${PREFER_HTML_BODY}, odata.maxpagesize=${size}` }))
  try {
    return await get(link, usual)
  } catch (error) {
    if (hasStatus(error, 504)) return get(link, small)
    throw error
  }
}

/** Only the first request names the fields. Every link that Graph gives holds them, and is followed as it came. */
function initialDeltaUrl(folderId: string): string {
  return `${folderPath(folderId)}/messages/delta?$select=${MESSAGE_SELECT}`
}

function hasStatus(error: unknown, status: number): boolean {
  return error instanceof GraphError && error.status === status
}

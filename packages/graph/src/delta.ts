import { mapBounded } from '@tolvane/core/bounded.ts'
import type { SyncContext, SyncPage, SyncScope } from '@tolvane/core/mail-source.ts'
import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphMessage, GraphPage } from './graph-records.ts'
import { MESSAGE_SELECT, type MessageReader, PREFER_HTML_BODY } from './message-reader.ts'

const MAX_PAGES = 2000
const PREFER = `${PREFER_HTML_BODY}, odata.maxpagesize=50`

/** A message that changed, or the id of one that left the folder. */
type DeltaEntry = GraphMessage & { readonly '@removed'?: unknown }

export interface DeltaPage {
  readonly entries: readonly DeltaEntry[]
  /** On the last page: where the next walk starts. */
  readonly deltaLink?: string
  /** The folder is listed from the beginning. */
  readonly wasFullResync: boolean
}

/** What changed in a folder since the delta link, or without one all that it holds. */
export async function* deltaPages(
  client: GraphClient,
  { folderId, deltaLink }: { readonly folderId: string; readonly deltaLink?: string },
): AsyncGenerator<DeltaPage> {
  const start = initialDeltaUrl(folderId)
  let link: string | undefined = deltaLink || start
  let wasFullResync = !deltaLink
  const seen = new Set<string>()
  let pagesWithoutNews = 0
  while (link) {
    let page: GraphPage<DeltaEntry> | undefined
    try {
      page = await client.get(link, { Prefer: PREFER })
    } catch (error) {
      if (wasFullResync || !isResyncRequired(error)) throw error
      link = start
      wasFullResync = true
      seen.clear()
      pagesWithoutNews = 0
      continue
    }
    const entries = page?.value ?? []
    if (entries.every(({ id }) => seen.has(id))) pagesWithoutNews++
    if (pagesWithoutNews > MAX_PAGES) {
      throw new Error(
        `Delta sync for folder ${folderId} exceeded ${MAX_PAGES} pages. Refusing to continue rather than loop indefinitely.`,
      )
    }
    for (const { id } of entries) seen.add(id)
    yield { entries, deltaLink: page?.['@odata.deltaLink'], wasFullResync }
    link = page?.['@odata.nextLink']
  }
}

/** One folder after the other. One that the user has deleted at the provider doesn't keep the others waiting. */
export async function* changes(
  client: GraphClient,
  reader: MessageReader,
  scopes: readonly SyncScope[],
  context: SyncContext,
): AsyncGenerator<SyncPage> {
  for (const scope of scopes) {
    try {
      yield* folderChanges(client, reader, scope, context)
    } catch (error) {
      if (!isFolderGone(error)) throw error
    }
  }
}

async function* folderChanges(
  client: GraphClient,
  reader: MessageReader,
  { scope, label, cursor }: SyncScope,
  context: SyncContext,
): AsyncGenerator<SyncPage> {
  const listed: string[] = []
  for await (const page of deltaPages(client, { folderId: scope, deltaLink: cursor })) {
    const messages = page.entries.filter((entry) => !isRemoved(entry))
    if (page.wasFullResync) listed.push(...messages.map(({ id }) => id))
    yield {
      scope,
      label,
      upserts: await mapBounded(messages, 3, (message) => reader.messageInput(message, context)),
      removed: page.entries.filter(isRemoved).map(({ id }) => ({ id, folderId: scope })),
      cursor: page.deltaLink,
      wasFullResync: page.wasFullResync,
      snapshot: page.deltaLink && page.wasFullResync ? [{ folderId: scope, ids: listed, capped: false }] : undefined,
    }
  }
}

/** Only the first request names the fields. Every link that Graph gives holds them, and is followed as it came. */
function initialDeltaUrl(folderId: string): string {
  return `/me/mailFolders/${encodeURIComponent(folderId)}/messages/delta?$select=${MESSAGE_SELECT}`
}

/** Graph no longer knows the link, so the folder has to be listed again. */
function isResyncRequired(error: unknown): boolean {
  return error instanceof GraphError && error.status === 410 && /resync|syncstate/i.test(error.code ?? '')
}

/** Graph answers 404 also when it has no mailbox for the user, which must not pass for a mailbox without news. */
function isFolderGone(error: unknown): boolean {
  return error instanceof GraphError && error.status === 404 && error.code === 'ErrorItemNotFound'
}

/** Deleted, or moved elsewhere. */
const isRemoved = (entry: DeltaEntry) => entry['@removed'] !== undefined

import type { GraphClient } from './graph-client.ts'
import { GraphError } from './graph-error.ts'
import type { GraphPage } from './graph-records.ts'

export function messagePath(id: string): string {
  return `/me/messages/${encodeURIComponent(id)}`
}

export function folderPath(idOrRole: string): string {
  return `/me/mailFolders/${encodeURIComponent(idOrRole)}`
}

/** Text as it stands in a filter. */
export function odataString(text: string): string {
  return `'${text.replaceAll("'", "''")}'`
}

/** The list to its end, over all its pages. A link that repeats itself is an end, too: it would lead on for ever. */
export async function wholeList<Item>(client: Pick<GraphClient, 'get'>, path: string): Promise<Item[]> {
  const items: Item[] = []
  const followed = new Set<string>()
  for (let link: string | undefined = path; link && !followed.has(link); ) {
    followed.add(link)
    const page: GraphPage<Item> | undefined = await client.get(link)
    items.push(...(page?.value ?? []))
    link = page?.['@odata.nextLink']
  }
  return items
}

/** Null when it is gone. Graph answers 404 also when it has no mailbox for the user, which must not pass for that. */
export async function ifThere<Item>(request: Promise<Item>): Promise<Item | null> {
  try {
    return await request
  } catch (error) {
    if (isGone(error)) return null
    throw error
  }
}

export function isGone(error: unknown): boolean {
  return error instanceof GraphError && error.status === 404 && GONE.includes(error.code ?? '')
}

const GONE = ['ErrorItemNotFound', 'ErrorFolderNotFound', 'ErrorSyncFolderNotFound']

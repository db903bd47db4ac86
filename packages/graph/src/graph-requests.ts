import type { GraphClient } from './graph-client.ts'
import type { GraphPage } from './graph-records.ts'

export function messagePath(id: string): string {
  return `/me/messages/${encodeURIComponent(id)}`
}

/** Text as it stands in a filter. */
export function odataString(text: string): string {
  return `'${text.replaceAll("'", "''")}'`
}

/** The list to its end, over all its pages. */
export async function wholeList<Item>(client: GraphClient, path: string): Promise<Item[]> {
  const items: Item[] = []
  for (let link: string | undefined = path; link; ) {
    const page: GraphPage<Item> | undefined = await client.get(link)
    items.push(...(page?.value ?? []))
    link = page?.['@odata.nextLink']
  }
  return items
}

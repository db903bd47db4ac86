import { expect, test } from 'vitest'
import { deltaPages } from './delta.ts'
import { GraphClient } from './graph-client.ts'

const clientOf = (answer: (asked: number, prefer: string) => Response) => {
  let asked = 0
  const fetch = async (_: unknown, init?: RequestInit) =>
    answer(++asked, new Headers(init?.headers).get('Prefer') ?? '')
  return new GraphClient({ token: async () => 'token', fetch, maxAttempts: 1 })
}

async function walk(client: GraphClient): Promise<number> {
  let pages = 0
  for await (const _ of deltaPages(client, { folderId: 'inbox' })) pages++
  return pages
}

test('a folder may be of any size, but a listing that brings nothing new ends', async () => {
  let last = 0
  const client = clientOf((asked) => {
    last = asked
    const id = String(Math.min(asked, 2500)) // from here on the same message again and again
    return Response.json({ value: [{ id }], '@odata.nextLink': `https://graph.example/${asked}` })
  })
  await expect(walk(client)).rejects.toThrow(
    'Delta sync for folder inbox exceeded 2000 pages. Refusing to continue rather than loop indefinitely.',
  )
  expect(last).toBe(2500 + 2001)
})

test('a page that takes the service too long is asked for in smaller ones', async () => {
  const client = clientOf((_, prefer) =>
    /maxpagesize=5$/.test(prefer)
      ? Response.json({ value: [], '@odata.deltaLink': 'https://graph.example/next' })
      : new Response(null, { status: 504 }),
  )
  expect(await walk(client)).toBe(1)
})

test('a service that forgets each link at once is not asked for ever', async () => {
  const client = clientOf((asked) =>
    asked % 2 === 1
      ? Response.json({ value: [], '@odata.nextLink': `https://graph.example/${asked}` })
      : Response.json({ error: { code: 'SyncStateNotFound' } }, { status: 410 }),
  )
  await expect(walk(client)).rejects.toMatchObject({ status: 410 })
})

/*
 * Starts a fake provider, signs in to it through the application's own auth class and returns the
 * fake with a mail source that works on that sign-in. Both providers take the same path: fake,
 * auth with a store in memory, sign-in, client, source. It has to be called inside a running test,
 * because the closing of the fake is registered with that test.
 */
import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { GmailAuth } from '@tolvane/gmail/gmail-auth.ts'
import { GmailClient } from '@tolvane/gmail/gmail-client.ts'
import { GmailMailSource } from '@tolvane/gmail/gmail-mail-source.ts'
import { GraphAuth } from '@tolvane/graph/graph-auth.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { GraphMailSource } from '@tolvane/graph/graph-mail-source.ts'
import { FakeGmail } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { freePort } from '@tolvane/testkit/loopback-ports.ts'
import { MemoryStore } from '@tolvane/testkit/memory-store.ts'
import { onTestFinished } from 'vitest'

/** A mailbox that the user has signed in to. Its access tokens end so soon that each request asks for a new one. */
export function signedInSource(provider: MailProvider) {
  return provider === 'google' ? signedInGmail() : signedInGraph()
}

async function signedInGraph() {
  const service = await FakeGraph.start()
  // Registered before the sign-in, so the fake is closed even when a later step throws.
  onTestFinished(() => service.close())
  // Set before the sign-in, so that it holds for the first token as well.
  service.identity.tokenSeconds = 30
  const { fetch, openBrowser } = service
  const registration = { clientId: '2e9c5f2a-0000-4000-8000-000000000000', tenantId: 'organizations' }
  const auth = new GraphAuth({ ...registration, fetch, openBrowser, store: new MemoryStore() })
  const { homeAccountId } = await auth.signIn()
  // The client gets a function, not a token, so the auth object can hand out a new one whenever it
  // is asked.
  const client = new GraphClient({ token: () => auth.accessToken(homeAccountId), fetch })
  return { service, source: new GraphMailSource(client) }
}

async function signedInGmail() {
  const service = await FakeGmail.start()
  onTestFinished(() => service.close())
  service.identity.tokenSeconds = 30
  const { fetch, openBrowser } = service
  const registration = { clientId: '4711.apps.example', clientSecret: 'secret', redirectPort: await freePort() }
  const auth = new GmailAuth({ ...registration, fetch, openBrowser, store: new MemoryStore() })
  const { email } = await auth.signIn()
  const client = new GmailClient({ token: () => auth.accessToken(email), fetch })
  return { service, source: new GmailMailSource(client, { canSend: () => auth.canSend() }) }
}

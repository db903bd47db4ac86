/*
 * Connects a GraphMailSource to a freshly started FakeGraph, with one clock for both the client
 * and the service, and hands back every piece so that a test can fill the mailbox and then sync
 * from it.
 */
import type { SyncContext } from '@tolvane/core/mail-source.ts'
import { GraphClient } from '@tolvane/graph/graph-client.ts'
import { GraphMailSource, type GraphMailSourceOptions } from '@tolvane/graph/graph-mail-source.ts'
import { onTestFinished } from 'vitest'
import { HurriedClock } from '../hurried-clock.ts'
import { FakeGraph } from './fake-graph.ts'

/** A mail source on a fake of its own, for one test. It waits for nothing between attempts. */
export async function connectedSource(options?: GraphMailSourceOptions) {
  const clock = new HurriedClock()
  const graph = await FakeGraph.start({ clock })
  // Registered before anything else is built, so the fake is closed even if a later line throws.
  onTestFinished(() => graph.close())
  const client = new GraphClient({ token: async () => graph.identity.accessToken(), fetch: graph.fetch, clock })
  const { mailbox } = graph
  const context: SyncContext = {
    accountId: 'account-1',
    mailbox: mailbox.address,
    myAddresses: new Set([mailbox.address]),
  }
  return { graph, mailbox, clock, context, source: new GraphMailSource(client, options) }
}

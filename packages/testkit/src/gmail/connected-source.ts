/*
 * Joins the real `GmailClient` and `GmailMailSource` to a newly started `FakeGmail`, all on one
 * clock, and closes the fake when the test is over. It has to be called while a test runs, because
 * `onTestFinished` belongs to that test.
 */
import type { SyncContext } from '@tolvane/core/mail-source.ts'
import { GmailClient } from '@tolvane/gmail/gmail-client.ts'
import { GmailMailSource, type GmailMailSourceOptions } from '@tolvane/gmail/gmail-mail-source.ts'
import { onTestFinished } from 'vitest'
import { HurriedClock } from '../hurried-clock.ts'
import { FakeGmail } from './fake-gmail.ts'

/** A mail source on a fake of its own, for one test. It waits for nothing between attempts. */
export async function connectedSource(options?: Partial<GmailMailSourceOptions>) {
  const clock = new HurriedClock()
  const gmail = await FakeGmail.start(clock)
  onTestFinished(() => gmail.close())
  const client = new GmailClient({ token: async () => gmail.identity.accessToken(), fetch: gmail.fetch, clock })
  const { mailbox } = gmail
  const context: SyncContext = {
    accountId: 'account-1',
    mailbox: mailbox.address,
    myAddresses: new Set([mailbox.address]),
  }
  const may = { canSend: async () => true, canModify: async () => true }
  // The options come last, so a test can replace the clock or take away a permission.
  const source = new GmailMailSource(client, { ...may, clock, ...options })
  return { gmail, mailbox, context, source, clock }
}

/*
 * Checks through the bridge that the settings and log files are shown where they lie, and that the
 * count of mail to learn from takes in the right messages.
 */
import { existsSync } from 'node:fs'
import path from 'node:path'
import { receive } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { openApp } from './testing/open-app.ts'

test('the settings file is there when the file manager shows it', async () => {
  const { tolvane, desktop } = openApp()
  desktop.isPackaged = true
  // No settings file has been made by the test itself, so the call has to create it before showing
  // it.
  await tolvane.revealEnvFile()
  await tolvane.revealLogFile()
  const envFile = path.join(desktop.path('userData'), '.env')
  expect(desktop.shownFiles).toEqual([envFile, path.join(desktop.path('logs'), 'tolvanemail.log')])
  expect(existsSync(envFile)).toBe(true)
})

test('Setup counts the mail that there is to learn from', async () => {
  const { tolvane, services } = openApp()
  const { db, accounts } = services
  expect(await tolvane.backfillState()).toEqual({ phase: 'idle', availableMessages: 0, canBatch: false })
  const sent = { accountId: accounts.connect({ email: 'me@tolvane.example' }).id, threadId: 't', isFromMe: true }
  receive(db, { ...sent, bodyText: 'Yes.', receivedAt: '2026-03-02T08:30:00.000Z' })
  receive(db, { ...sent, bodyText: 'No.', receivedAt: '2026-03-01T08:30:00.000Z' })
  // Older than the other two but given no text, so it is neither counted nor taken as the oldest.
  // The next one has text but is not from the user, which leaves two.
  receive(db, { ...sent, receivedAt: '2026-02-01T08:30:00.000Z' })
  receive(db, { ...sent, bodyText: 'Why?', isFromMe: false })
  expect(await tolvane.backfillState()).toMatchObject({
    availableMessages: 2,
    oldestSentAt: '2026-03-01T08:30:00.000Z',
  })
})

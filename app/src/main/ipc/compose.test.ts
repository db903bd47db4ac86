import { expect, test } from 'vitest'
import { openApp } from './testing/open-app.ts'

test('a window gets a draft without what only the sending needs', async () => {
  const { tolvane, services } = openApp()
  const { id: accountId } = services.accounts.connect({ email: 'ana@example.com' })
  const to = [{ address: 'bea@elsewhere.example' }]
  const { id } = services.compose.create({ accountId, mode: 'new', to, subject: 'Racks', bodyText: 'Hello' })
  services.compose.create({ accountId, mode: 'new', subject: 'Later' })
  const drafts = await tolvane.composeDrafts()
  expect(drafts.map(({ subject }) => subject)).toEqual(['Later', 'Racks'])
  expect(drafts[1]).toEqual({
    id,
    accountId,
    threadId: null,
    sourceMessageId: null,
    mode: 'new',
    origin: 'human',
    revised: false,
    to,
    cc: [],
    bcc: [],
    subject: 'Racks',
    bodyText: 'Hello',
    includeOriginalAttachments: false,
    state: 'editing',
    revision: 1,
    sendNotBefore: null,
    lastError: null,
    updatedAt: expect.any(String),
    sentAt: null,
    attachments: [],
  })
  expect(await tolvane.composeDrafts(1)).toHaveLength(1)
})

/*
 * Drives the built application through its windows and closes a popped-out composer while the
 * files of a forwarded message are still being fetched. The stored draft is then read through the
 * main page, since the composer's own page is gone. Both cases expect the last words to be stored
 * and nothing to be queued.
 */
import { reloadWithBusyEnd } from '@tolvane/testkit/busy-end.ts'
import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { TolvaneBridge } from '#shared/bridge.ts'

declare const tolvane: TolvaneBridge // of the page

test.each([
  { moment: 'in the middle of a word', keys: [], lastError: null },
  { moment: 'right after Send', keys: ['Control+Enter'], lastError: expect.stringContaining('Check its files') },
])('a window that closes $moment, while files are being fetched, loses no word', async ({ keys, lastError }) => {
  const { app, page, end } = await openMailWindow('microsoft', (mailbox) => {
    const id = mailbox.add({ subject: 'Racks', text: 'The plan is attached.' })
    mailbox.attach(id, { name: 'plan.txt', contentType: 'text/plain', content: Buffer.from('The plan') })
  })
  onTestFinished(end)
  await expect.poll(() => page.evaluate(() => tolvane.mailboxCount())).toBe(1)
  const { id } = await page.evaluate(async () => {
    const [{ threadId }] = await tolvane.mailboxPage()
    const draft = await tolvane.createComposeDraft({ mode: 'forward', threadId })
    await tolvane.popOutCompose(draft.id)
    return draft
  })
  const composer = await app.composePage()
  await reloadWithBusyEnd(composer)

  // The stub resolves `asked` when the request for a file arrives and holds the reply until
  // `answered`. Other requests go straight through.
  const [asked, answered] = [Promise.withResolvers<void>(), Promise.withResolvers<void>()]
  const { fetch } = globalThis
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    if (String(request[0]).includes('/attachments/')) {
      asked.resolve()
      await answered.promise
    }
    return fetch(...request)
  })
  onTestFinished(() => void vi.unstubAllGlobals())

  await composer.getByLabel('Include original attachments').click()
  // Typing starts only once the change of files holds the write chain, so an ordinary save would
  // have to wait behind it.
  await asked.promise
  await composer.getByLabel('Message body').click()
  await composer.keyboard.type('Here is the pl')
  for (const key of keys) await composer.keyboard.press(key)
  const window = app.desktop.windows.all().at(-1)
  await Promise.all([window?.closed, window?.close()])
  // Read before `answered` resolves, so the files can't have arrived: the text was stored without
  // them.
  const kept = await page.evaluate((draftId) => tolvane.composeDraft(draftId), id)
  answered.resolve()
  expect(kept).toMatchObject({ bodyText: 'Here is the pl', includeOriginalAttachments: false, attachments: [] })
  expect(kept).toMatchObject({ state: 'editing', lastError })
})

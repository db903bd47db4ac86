import { openMailWindow } from '@tolvane/testkit/mail-window.ts'
import type { Page } from 'playwright-core'
import { expect, onTestFinished, test } from 'vitest'
import type { TolvaneBridge } from '#shared/bridge.ts'
import { focusOrCreate } from './main-window.ts'

declare const tolvane: TolvaneBridge // of the page

/** A mailbox with one question, ready to send from. */
async function mailWindow(provider: 'microsoft' | 'google') {
  const mail = await openMailWindow(provider, (mailbox) => mailbox.add({ subject: 'Offer' }))
  onTestFinished(() => mail.end())
  const isReady = () =>
    mail.page.evaluate(async () => {
      const { writePreparation } = await tolvane.mailboxCapabilities()
      return !writePreparation && (await tolvane.mailboxCount()) === 1
    })
  await expect.poll(isReady).toBe(true)
  return mail
}

/** Begins a reply in a window of its own. */
const popOutReply = (page: Page) =>
  page.evaluate(async () => {
    const [{ threadId }] = await tolvane.mailboxPage()
    const draft = await tolvane.createComposeDraft({ mode: 'reply', threadId })
    await tolvane.popOutCompose(draft.id)
    return draft
  })

const stored = (page: Page, draftId: string) => page.evaluate((id) => tolvane.composeDraft(id), draftId)

test('a draft’s window can be used once the call for it answers, and keeps what is typed last', async () => {
  const { app, page } = await mailWindow('google')
  const { id } = await popOutReply(page)
  const popout = await app.composePage()
  const seen = await popout.evaluate('[document.readyState, document.hasFocus(), location.search, innerWidth]')
  expect(seen).toEqual(['complete', true, `?compose=${id}`, 720])

  await popout.evaluate(`
    addEventListener('beforeunload', () => {
      const bodyText = 'x'.repeat(3_000_000)
      for (const expectedRevision of [1, 2, 3]) tolvane.saveComposeDraft({ id: '${id}', expectedRevision, bodyText })
    })
  `)
  const window = app.desktop.windows.all().at(-1)
  await Promise.all([window?.closed, window?.close()])
  const kept = await stored(page, id)
  expect(kept).toMatchObject({ state: 'editing', revision: 2 })
  expect(kept?.bodyText).toHaveLength(3_000_000)
})

test.each(['microsoft', 'google'] as const)(
  'a reply to %s mail leaves from its window, and stays here when the last window closes before',
  async (provider) => {
    const { app, page, service, undoTimeOver } = await mailWindow(provider)
    const send = async () => {
      const { id, revision } = await popOutReply(page)
      const popout = await app.composePage()
      const change = { id, expectedRevision: revision, bodyText: 'Ten.' }
      await expect(page.evaluate((each) => tolvane.saveComposeDraft(each), change)).rejects.toThrow('secure pop-out')
      return popout.evaluate(async (each) => {
        const saved = await tolvane.saveComposeDraft(each)
        return tolvane.queueComposeSend(saved.id, saved.revision)
      }, change)
    }
    const { id } = await send()
    await undoTimeOver()
    await expect.poll(async () => (await stored(page, id))?.state).toBe('sent')
    expect(service.mailbox.deliveries).toHaveLength(1)

    const late = await send()
    for (const window of app.desktop.windows.all()) await Promise.all([window.closed, window.close()])
    await undoTimeOver()
    await focusOrCreate(app.desktop)
    expect(await stored(await app.mainPage(), late.id)).toMatchObject({
      state: 'editing',
      bodyText: 'Ten.',
      lastError: expect.stringContaining('TolvaneMail was closed before this message left'),
    })
    expect(service.mailbox.deliveries).toHaveLength(1)
  },
)

test('the main window hears what is sent from a draft’s window, though nobody comes back to it', async () => {
  const { app, page, undoTimeOver } = await mailWindow('microsoft')
  await page.evaluate(`location.hash = 'mail'`)
  await page.reload() // it doesn't know of the mailbox yet
  await page.locator('.inbox-conversation').getByText('Offer').click()
  await page.getByText('No drafts on this thread').waitFor()
  await popOutReply(page)
  const popout = await app.composePage()
  await page.getByText('1 draft waiting').waitFor()
  await popout.getByLabel('Message body').fill('Ten.')
  await popout.getByRole('button', { name: 'Send' }).click()
  await popout.getByRole('button', { name: /^Undo send/ }).waitFor()
  await undoTimeOver()
  await page.getByText('No drafts on this thread').waitFor()
})

/*
 * Runs the update restart through the started application, with calls made over the bridge of a
 * window and fakes for the desktop and the update feed. Each test checks for the update and
 * downloads it, since nothing can be installed before that. An install request stays open until
 * the windows answer a pushed request by its id, so the tests hold its promise, look at what is
 * refused meanwhile and answer by hand. Work that the restart would cut off has to turn the
 * request down before a window is asked.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { fakeOutside } from '@tolvane/testkit/fake-outside.ts'
import { FakeUpdateFeed } from '@tolvane/testkit/fake-update-feed.ts'
import type { FakeWindow } from '@tolvane/testkit/fake-windows.ts'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import { bridgeOf, openApp } from '../ipc/testing/open-app.ts'
import { withDraftSendClaim } from '../sending/send-claims.ts'
import { startApp } from '../start.ts'
import { COMPOSE_WINDOW } from '../windows/window-kinds.ts'

let feed: FakeUpdateFeed
beforeEach(async () => {
  feed = await FakeUpdateFeed.start()
})
afterEach(() => feed.close())

/**
 * Gives the first push on the channel, so a second request to the same window would not show here.
 * Undefined if there was none.
 */
const told = (window: FakeWindow, channel: string) => window.pushes.find((push) => push.channel === channel)?.payload

test('until every window has saved, nothing closes, quits or begins anew; then the installer ends all', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  const desktop = new FakeDesktop(folder)
  feed.packageFor(desktop)
  await startApp(fakeOutside(desktop))
  const [main] = desktop.windows.all() as [FakeWindow]
  const popOut = desktop.windows.open(COMPOSE_WINDOW, {})
  const tolvane = bridgeOf(main)
  await tolvane.checkForUpdate()
  // The update has been found but not downloaded, which is not enough.
  await expect(tolvane.installUpdate()).rejects.toThrow('The update is not ready to install.')
  expect(await tolvane.downloadUpdate()).toEqual({ phase: 'ready', version: '0.3.0' })

  // Not awaited: it settles only when both windows have answered below.
  const installing = tolvane.installUpdate()
  await expect.poll(() => told(popOut, CHANNEL.prepareUpdateRestart)).toMatchObject({ version: '0.3.0' })
  const wait = 'Please wait until the update restart finishes.'
  await expect(tolvane.createComposeDraft({ mode: 'new' })).rejects.toThrow(wait)
  await expect(tolvane.popOutCompose('d1')).rejects.toThrow(wait)
  await expect(tolvane.backupStore('a long password')).rejects.toThrow(wait)
  await expect(tolvane.restoreStore('a long password')).rejects.toThrow(wait)
  await expect(tolvane.queueComposeSend('d1', 1)).rejects.toThrow('Your draft has not been sent.')
  await expect(tolvane.sendDraft('d1')).rejects.toThrow('Your draft has not been sent.')
  // A refused quit must not count as one under way, or the two closes after it would be let
  // through.
  desktop.lifecycle.quit()
  await main.close()
  await popOut.close()
  expect(desktop.windows.all()).toHaveLength(2)

  // Both windows were sent the same id, and an answer with another id would be ignored.
  const { id } = told(main, CHANNEL.prepareUpdateRestart) as { id: string }
  for (const window of [main, popOut]) await window.ask(CHANNEL.finishUpdatePreparation, [id, true])
  await installing
  await tolvane.installUpdate() // the second press finds it under way
  // The installer is asked for in a later turn of the event loop, so it may not be there yet.
  await expect.poll(() => desktop.lifecycle.installer).toContain('TolvaneMail-0.3.0')
  expect(desktop.windows.all()).toEqual([])
  rmSync(folder, { recursive: true })
})

test('queued mail keeps the application open, and a window that can’t save lets all go on', async () => {
  const { desktop, services, tolvane } = openApp()
  feed.packageFor(desktop)
  await tolvane.checkForUpdate()
  await tolvane.downloadUpdate()
  const { id: accountId } = services.accounts.connect({ email: 'ana@example.com' })
  const to = [{ address: 'bea@elsewhere.example' }]
  const draft = services.compose.create({ accountId, mode: 'new', to, subject: 'Racks', bodyText: 'Hello' })
  services.sender.queueComposeSend(draft.id, draft.revision)
  const [main] = desktop.windows.all() as [FakeWindow]
  // Mail is looked at before the windows are, so no window was pushed anything that it would have
  // to be released from.
  await expect(tolvane.installUpdate()).rejects.toThrow('Nothing has been cancelled.')
  expect(main.pushes).toEqual([])
  expect((await tolvane.composeDraft(draft.id))?.state).toBe('queued')

  services.sender.cancelComposeSend(draft.id)
  // The expectation is attached before the window answers, so that the rejection finds a handler
  // when it comes.
  const refused = expect(tolvane.installUpdate()).rejects.toThrow('A draft could not be saved.')
  const request = told(main, CHANNEL.prepareUpdateRestart) as { id: string }
  await main.ask(CHANNEL.finishUpdatePreparation, [request.id, false])
  await refused
  expect(told(main, CHANNEL.releaseUpdateRestart)).toBe(request.id)
  // The restart has come to nothing, so it no longer holds the window open.
  await main.close()
  expect(desktop.windows.all()).toEqual([])
})

test('an agent’s draft on its way out, or a restore that has begun, is not cut off', async () => {
  const { desktop, tolvane } = openApp()
  feed.packageFor(desktop)
  await tolvane.checkForUpdate()
  await tolvane.downloadUpdate()
  // Left unsettled, it keeps the claim on the draft open, as a provider does that has not answered
  // yet.
  const provider = Promise.withResolvers<void>()
  const sending = withDraftSendClaim('d1', () => provider.promise)
  await expect(tolvane.installUpdate()).rejects.toThrow('Nothing has been cancelled.')
  provider.resolve()
  await sending

  const dialog = Promise.withResolvers<string[]>()
  // With the dialog still open the restore has begun but not ended. Choosing no file ends it below
  // as cancelled.
  vi.spyOn(desktop.dialogs, 'openFiles').mockReturnValue(dialog.promise)
  const restoring = tolvane.restoreStore('a long password')
  await expect(tolvane.installUpdate()).rejects.toThrow('A backup or restore is still running.')
  dialog.resolve([])
  expect(await restoring).toEqual({ status: 'cancelled' })
  const [main] = desktop.windows.all() as [FakeWindow]
  expect(told(main, CHANNEL.prepareUpdateRestart)).toBeUndefined()
})

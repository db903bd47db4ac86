import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { SEND_UNDO_MS } from '@tolvane/core/repos/compose/compose.ts'
import type { FakeWindow } from '@tolvane/testkit/fake-windows.ts'
import type { FakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import { expect, onTestFinished } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import { configuredApp } from '../../session/testing/mailbox-app.ts'
import { MAIN_WINDOW } from '../../windows/window-kinds.ts'
import { registerIpc } from '../register-ipc.ts'
import { bridgeOf } from './open-app.ts'

/** The application with a mailbox of that provider, which holds these mails, and its main window. For one test. */
export async function composingWindow(provider: MailProvider, mails: readonly FakeMail[] = []) {
  const app = await configuredApp()
  const service = provider === 'google' ? app.gmail : app.graph
  for (const mail of mails) service.mailbox.add(mail)
  await app.ask('connectMailbox', provider)
  await app.passEnded()
  const { desktop, services, handlers, clock } = app.process
  await services.session.prepareWrites()
  registerIpc(desktop.windows, handlers)
  const main = desktop.windows.open(MAIN_WINDOW, {})
  const tolvane = bridgeOf(main)
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-files-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))

  return {
    service,
    desktop,
    services,
    clock,
    tolvane,
    /** The newest conversation. */
    threadId: services.mailbox.threadIds(services.accounts.primary()?.id ?? '')[0],
    /** Opens the draft in a window of its own. */
    popOut: async (draftId: string) => {
      await tolvane.popOutCompose(draftId)
      const window = desktop.windows.all().at(-1) as FakeWindow
      return { window, tolvane: bridgeOf(window) }
    },
    /** The user drops these files on the main window. */
    drop: (draft: ComposeDraftView, files: readonly string[]) =>
      main.ask(CHANNEL.addDroppedComposeAttachments, [draft.id, draft.revision], files),
    /** Where the user keeps a file of that name. */
    file: (name: string) => path.join(folder, name),
    /** The time for Undo passes. Gives what became of the draft. */
    sent: async (draftId: string) => {
      await clock.advance(SEND_UNDO_MS)
      const state = async () => (await tolvane.composeDraft(draftId))?.state
      await expect.poll(state, { interval: 1 }).not.toBe('sending')
      return tolvane.composeDraft(draftId)
    },
  }
}

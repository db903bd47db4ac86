import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { expect, test } from 'vitest'
import { openApp } from '../ipc/testing/open-app.ts'

function composingApp() {
  const clock = new FakeClock()
  const app = openApp({ clock })
  app.services.accounts.connect({ email: 'ana@example.com' })
  return { ...app, clock }
}

test.each([
  ['an untouched message goes with its window', {}, 'discarded'],
  ['one with as much as a blank in it stays', { bodyText: ' ' }, 'editing'],
])('%s', async (_, change, state) => {
  const { tolvane, desktop, services } = composingApp()
  const { id, revision } = await tolvane.createComposeDraft({ mode: 'new' })
  services.compose.save(id, revision, change)
  await tolvane.popOutCompose(id)
  await desktop.windows.all().at(-1)?.close()
  expect((await tolvane.composeDraft(id))?.state).toBe(state)
})

test.each([
  ['that can’t open', () => Promise.reject(new Error('The browser has ended.')), 'The browser has ended.'],
  ['that never comes', () => new Promise<void>(() => {}), 'The window did not open. Try again.'],
])('the window that asked for one %s has its draft again', async (_, loaded, reason) => {
  const { tolvane, desktop, clock } = composingApp()
  const { id, revision } = await tolvane.createComposeDraft({ mode: 'new' })
  const open = desktop.windows.open.bind(desktop.windows)
  desktop.windows.open = (...window) => Object.assign(open(...window), { loaded: loaded() })
  const asked = tolvane.popOutCompose(id).catch((error) => error.message)
  await clock.advance(15_000)
  expect(await asked).toBe(reason)
  const saved = await tolvane.saveComposeDraft({ id, expectedRevision: revision, bodyText: 'Hello' })
  expect(saved).toMatchObject({ state: 'editing', bodyText: 'Hello' })
})

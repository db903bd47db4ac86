import { expect, test, vi } from 'vitest'
import type { MailProvider } from '#shared/views/connection.ts'
import { SealedFile } from '../secrets/sealed-file.ts'
import { configuredApp, GOOGLE_IDS, GRAPH_IDS, type MailboxApp, mailboxApp } from '../session/testing/mailbox-app.ts'

const MINUTE_MS = 60_000
const PROVIDERS: readonly MailProvider[] = ['microsoft', 'google']

/** All mail of the connected mailbox is in the mirror. */
async function subjects(app: MailboxApp): Promise<(string | null)[]> {
  await app.passEnded()
  await app.ask('syncNow')
  return (await app.ask('mailboxPage')).map(({ subject }) => subject)
}

test('without client ids and mailbox nothing can be done, and the missing keys are named', async () => {
  const app = await mailboxApp()
  expect(await app.ask('connectionStatus')).toMatchObject({
    canSend: false,
    capabilities: { send: 'unsupported', locationModel: 'folders' },
    missingConfig: ['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID'],
    missingGoogleConfig: ['TOLVANE_GOOGLE_CLIENT_ID', 'TOLVANE_GOOGLE_CLIENT_SECRET'],
    folders: [],
    sync: { running: false, requiresReconnect: false, intervalMs: 0 },
  })
  await expect(app.ask('syncNow')).rejects.toThrow('TOLVANE_MS_CLIENT_ID and TOLVANE_MS_TENANT_ID')
  await expect(app.ask('connectMailbox', 'google')).rejects.toThrow('TOLVANE_GOOGLE_CLIENT_ID')
  await expect(app.ask('saveGraphConfig', 'no id', 'organizations')).rejects.toThrow('should be a GUID')
  await app.ask('disconnectOutlook')
})

test.each(PROVIDERS)('a %s mailbox is connected, fills the mirror and is followed from then on', async (provider) => {
  const app = await configuredApp()
  const { mailbox } = provider === 'google' ? app.gmail : app.graph
  mailbox.add({ subject: 'Invoice 4711', receivedAt: '2027-01-01T08:00:00Z' })
  const { email, folders } = await app.ask('connectMailbox', provider)
  expect(await subjects(app)).toEqual(['Invoice 4711'])
  const status = await app.ask('connectionStatus')
  expect(status).toMatchObject({ provider, canSend: true, account: { email } })
  expect(status.folders).toHaveLength(folders)
  const inbox = status.folders.find(({ wellKnown }) => wellKnown === 'inbox')
  expect(inbox).toMatchObject({ watched: true, hasDeltaToken: true, syncedAt: expect.any(String) })

  mailbox.add({ subject: 'Reminder', receivedAt: '2027-01-02T08:00:00Z' })
  await app.process.clock.advance(2 * MINUTE_MS)
  await expect.poll(() => app.ask('mailboxCount')).toBe(2)

  await app.restart()
  mailbox.add({ subject: 'Last reminder', receivedAt: '2027-01-03T08:00:00Z' })
  expect(await subjects(app)).toEqual(['Last reminder', 'Reminder', 'Invoice 4711'])
})

test.each(PROVIDERS)('with several %s mailboxes each has its own mail', async (provider) => {
  const app = await configuredApp()
  const service = provider === 'google' ? app.gmail : app.graph
  const ben = service.addMailbox('ben@example.com', 'Ben Okafor')
  service.mailbox.add({ subject: 'For Ana' })
  ben.add({ subject: 'For Ben' })

  await app.ask('connectMailbox', provider)
  expect(await subjects(app)).toEqual(['For Ana'])
  const { source: sourceOfAna } = app.process.services.session
  service.identity.user = ben
  await app.ask('connectMailbox', provider)
  expect(await subjects(app)).toEqual(['For Ben'])
  expect((await app.ask('connectionStatus')).folders).toContainEqual(
    expect.objectContaining({ wellKnown: 'inbox', watched: true }),
  )
  await app.restart()
  expect(await subjects(app)).toEqual(['For Ben'])

  // What still works with the mailbox before must not reach into the new one.
  const context = { accountId: 'ana', mailbox: 'ana@example.com', myAddresses: new Set<string>() }
  const late = await sourceOfAna?.browsePage?.({ pageSize: 10 }, context).catch(() => null)
  expect(late?.messages.map(({ subject }) => subject) ?? []).not.toContain('For Ben')

  service.identity.user = service.mailbox
  service.mailbox.add({ subject: 'For Ana again', receivedAt: '2099-01-01T08:00:00Z' })
  await app.ask('connectMailbox', provider)
  expect(await subjects(app)).toEqual(['For Ana again', 'For Ana'])
})

test.each([
  ['google', 'microsoft'],
  ['microsoft', 'google'],
] as const)('an address can move from %s to %s, and back', async (before, after) => {
  const app = await configuredApp()
  app.graph.mailbox.add({ subject: 'At Outlook' })
  app.gmail.mailbox.add({ subject: 'At Gmail' })
  await app.ask('connectMailbox', before)
  await subjects(app)
  await app.ask('connectMailbox', after)
  expect(await subjects(app)).toContain(after === 'google' ? 'At Gmail' : 'At Outlook')
  expect(await app.ask('connectionStatus')).toMatchObject({ provider: after, sync: { lastError: undefined } })
  expect(await app.ask('mailboxCapabilities')).toMatchObject({ writePreparation: undefined })
  await app.ask('connectMailbox', before)
  const { folders } = await app.ask('connectionStatus')
  const watched = folders.filter((folder) => folder.watched).map(({ wellKnown }) => wellKnown)
  expect(watched.sort()).toEqual(before === 'google' ? ['inbox', 'sentitems'] : ['archive', 'inbox', 'sentitems'])
  await subjects(app)
  const inbox = (await app.ask('mailLocations')).find(({ systemRole }) => systemRole === 'inbox')
  const inInbox = await app.ask('mailboxPage', { locationId: inbox?.id })
  expect(inInbox.map(({ subject }) => subject)).toEqual([before === 'google' ? 'At Gmail' : 'At Outlook'])
  expect(app.graph.requests.filter(({ path }) => /INBOX|SENT/.test(path))).toEqual([]) // as Gmail names its folders
})

test('an Outlook mailbox whose user signs in under another name is the same', async () => {
  const app = await configuredApp()
  app.graph.mailbox.add({ subject: 'From before' })
  await app.ask('connectMailbox', 'microsoft')
  expect(await subjects(app)).toEqual(['From before'])
  Object.assign(app.graph.mailbox, { address: 'Ana.Ortega@example.com' })
  await app.ask('connectMailbox', 'microsoft')
  expect(await subjects(app)).toEqual(['From before'])
  expect((await app.ask('connectionStatus')).account).toMatchObject({ email: 'Ana.Ortega@example.com' })
})

test('a consent that is not given changes nothing', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'microsoft')
  const { source } = app.process.services.session
  app.gmail.identity.refusal = 'access_denied'
  await expect(app.ask('connectMailbox', 'google')).rejects.toThrow('Consent was declined in the browser.')
  expect(app.process.services.session.source).toBe(source)
  expect(await app.ask('connectionStatus')).toMatchObject({ provider: 'microsoft' })
  app.graph.mailbox.add({ subject: 'Still here' })
  await app.process.clock.advance(2 * MINUTE_MS)
  await expect.poll(() => app.ask('mailboxCount')).toBe(1)
})

test.each(PROVIDERS)('offline, a sign-in to %s says that there is no connection', async (provider) => {
  const app = await configuredApp()
  const service = provider === 'google' ? app.gmail : app.graph
  service.fault = () => 'no answer'
  const name = provider === 'google' ? 'Gmail' : 'Outlook'
  await expect(app.ask('connectMailbox', provider)).rejects.toThrow(`There is no connection to ${name}.`)
})

test('all who ask the same mailbox keep to its limits together, also after a new sign-in', async () => {
  const app = await configuredApp()
  const { session } = app.process.services
  await app.ask('connectMailbox', 'microsoft')
  const before = session.source
  await app.ask('connectMailbox', 'microsoft')
  const asking = [before, session.source].flatMap((source) => [source?.listFolders(), source?.listLocations?.()])
  await Promise.all(asking)
  expect(app.graph.refusedForRate).toBe(0)
})

test('a mailbox that does not tell its folders at first is connected all the same, and says so', async () => {
  const app = await configuredApp()
  app.graph.mailbox.add({ subject: 'Waits' })
  const failFolders = (status: number) => {
    app.graph.fault = ({ path }) => (path.startsWith('/me/mailFolders') ? { status } : null)
  }
  failFolders(503)
  expect(await app.ask('connectMailbox', 'microsoft')).toMatchObject({ folders: 0 })
  await app.passEnded()
  expect((await app.ask('connectionStatus')).sync).toMatchObject({ lastError: expect.stringContaining('503') })
  failFolders(400)
  await expect(app.ask('connectMailbox', 'microsoft')).rejects.toThrow('Outlook refused that (error 400): ')
  app.graph.fault = () => null
  await app.passEnded()
  await app.process.clock.advance(2 * MINUTE_MS)
  expect(await subjects(app)).toEqual(['Waits'])
})

test.each(PROVIDERS)('disconnecting a %s mailbox shows at once, and signing in again goes on', async (provider) => {
  const app = await configuredApp()
  const { mailbox } = provider === 'google' ? app.gmail : app.graph
  mailbox.add({ subject: 'Kept' })
  await app.ask('connectMailbox', provider)
  await subjects(app)
  // New client ids must not keep the grant of the old ones alive.
  await app.ask('saveGoogleConfig', ...GOOGLE_IDS)
  await app.ask('disconnectOutlook')

  const awaitsSignIn = {
    canSend: false,
    account: { email: mailbox.address },
    sync: { requiresReconnect: true, lastError: expect.stringContaining('authorization needs to be renewed') },
  }
  await expect.poll(() => app.ask('connectionStatus')).toMatchObject(awaitsSignIn)
  expect(await subjects(app)).toEqual(['Kept'])
  await app.restart()
  expect(await subjects(app)).toEqual(['Kept'])
  await expect.poll(() => app.ask('connectionStatus')).toMatchObject(awaitsSignIn)

  await app.ask('connectMailbox', provider)
  expect((await app.ask('connectionStatus')).sync.requiresReconnect).toBe(false)
})

test('a mailbox whose grant could not be dropped is followed as before', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'google')
  await app.passEnded()
  vi.spyOn(SealedFile.prototype, 'clear').mockRejectedValueOnce(new Error('The file is in use.'))
  await expect(app.ask('disconnectOutlook')).rejects.toThrow('The file is in use.')
  await app.passEnded()
  app.gmail.mailbox.add({ subject: 'Later' })
  await app.process.clock.advance(2 * MINUTE_MS)
  await expect.poll(() => app.ask('mailboxCount')).toBe(1)
})

test('a mailbox that is connected while another one is being disconnected stays connected', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'google')
  const dropped = Promise.withResolvers<void>()
  vi.spyOn(SealedFile.prototype, 'clear').mockReturnValueOnce(dropped.promise)
  const disconnecting = app.ask('disconnectOutlook')
  await app.ask('connectMailbox', 'microsoft')
  dropped.resolve()
  await disconnecting
  expect((await app.ask('connectionStatus')).sync.requiresReconnect).toBe(false)
})

test('the ids of Google, given again, bring a Gmail mailbox back', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'google')
  for (const key of ['TOLVANE_GOOGLE_CLIENT_ID', 'TOLVANE_GOOGLE_CLIENT_SECRET']) delete process.env[key]
  await app.restart()
  await expect(app.ask('syncNow')).rejects.toThrow('TOLVANE_GOOGLE_CLIENT_ID')
  app.gmail.mailbox.add({ subject: 'Back' })
  await app.ask('saveGoogleConfig', ...GOOGLE_IDS)
  expect(await subjects(app)).toEqual(['Back'])
})

test('the ids of Microsoft leave a Gmail mailbox as it is', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'google')
  await subjects(app)
  await app.ask('disconnectOutlook')
  const { source } = app.process.services.session
  expect(await app.ask('saveGraphConfig', ...GRAPH_IDS)).toMatchObject({ sync: { requiresReconnect: true } })
  expect(app.process.services.session.source).toBe(source)
})

test('a sync that the end of the application cuts off is no failure', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'google')
  await app.passEnded()
  const errors = vi.spyOn(console, 'error')
  app.gmail.fault = () => {
    void app.process.desktop.lifecycle.quit()
    return null
  }
  expect(await app.ask('syncNow')).toBeNull()
  expect(errors).not.toHaveBeenCalled()
})

test('a start without network prepares the mailbox for changes as soon as there is one', async () => {
  const app = await configuredApp()
  app.graph.mailbox.add({ subject: 'Old' })
  await app.ask('connectMailbox', 'microsoft')
  await subjects(app)
  app.process.services.db.exec('DELETE FROM provider_message_identity') // as mail was stored long ago
  await app.restart()
  app.process.desktop.online = false
  await app.process.services.session.settle()
  expect(await app.ask('mailboxCapabilities')).toMatchObject({ writePreparation: { remainingConversations: 1 } })

  app.process.desktop.online = true
  await app.ask('syncNow')
  await expect.poll(() => app.ask('mailboxCapabilities')).toMatchObject({ writePreparation: undefined })
})

test.each(PROVIDERS)('a %s mailbox shows at once, and as connected, though nobody answers', async (provider) => {
  const app = await configuredApp()
  const service = provider === 'google' ? app.gmail : app.graph
  service.identity.tokenSeconds = 30 // so short that every use asks for a new one
  service.mailbox.add({ subject: 'Here' })
  await app.ask('connectMailbox', provider)
  await subjects(app)
  app.isSilent = true
  await app.restart()
  app.process.services.session.start()
  expect(await app.ask('connectionStatus')).toMatchObject({ canSend: true, sync: { running: true } })
  expect(await app.ask('mailboxPage')).toHaveLength(1)
})

test('a lost grant is told from a lost network', async () => {
  const app = await configuredApp()
  app.graph.identity.tokenSeconds = 30
  await app.ask('connectMailbox', 'microsoft')
  await subjects(app)
  const canSend = async () => (await app.ask('connectionStatus')).canSend
  app.graph.fault = () => 'no answer'
  expect(await canSend()).toBe(true)
  app.graph.fault = () => null
  app.graph.identity.revoke()
  await expect.poll(canSend).toBe(false)
})

test('a folder is synced only while the user wants it', async () => {
  const app = await configuredApp()
  await app.ask('connectMailbox', 'microsoft')
  await subjects(app)
  const inbox = (await app.ask('connectionStatus')).folders.find(({ wellKnown }) => wellKnown === 'inbox')
  await app.ask('setFolderWatched', inbox?.id ?? '', false)
  await app.ask('setFolderWatched', 'nowhere', true)
  await expect(app.ask('setFolderWatched', inbox?.id ?? '', 'yes' as never)).rejects.toThrow('either watched or not')
  app.graph.mailbox.add({ subject: 'Later' })
  expect(await subjects(app)).toEqual([])
  await app.ask('setFolderWatched', inbox?.id ?? '', true)
  expect(await subjects(app)).toEqual(['Later'])
})

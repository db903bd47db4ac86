/*
 * Tests the connections screen from the outside, with a fake bridge in place of `window.tolvane`.
 * The workspace is the state they share: the bridge's answers are made from it, and a test changes
 * it to stand for something that happened elsewhere. Time is faked too, so answers arrive when a
 * test calls `settle`. To try a failure, a test replaces one answer with a refusal; to try an
 * awkward order, it holds the calls and answers them itself.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { RemoteNotificationStatus } from '#shared/views/notifications.ts'
import { Connections } from './Connections.tsx'
import { answersOf, codexRoutes, newWorkspace, type Workspace } from './testing/workspace.ts'

let workspace: Workspace
let fake: FakeBridge
const onNavigate = vi.fn()

beforeEach(() => {
  // Comes before any render, so that the timers which the screen starts are fake ones.
  vi.useFakeTimers()
  workspace = newWorkspace()
  fake = new FakeBridge(answersOf(workspace))
  vi.stubGlobal('tolvane', fake.tolvane)
})
afterEach(() => {
  // Unmounting comes first, while the fake clock and bridge are still in place: the screen may
  // write to the store as it goes.
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  onNavigate.mockClear()
})

/**
 * Moves the fake clock on and lets the promises that are due resolve. Being inside `act`, React
 * has applied the changes when this returns.
 */
const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

/** The frame, which reads the connection when the screen asks for it. */
function Frame() {
  // Copied at mount. A later change to `workspace.connection` reaches the screen only through
  // `onRefresh`, so set it before `open` or before a step that refreshes.
  const [connection, setConnection] = useState(workspace.connection)
  const none = () => {}
  return (
    <Connections
      status={undefined}
      info={undefined}
      connection={connection}
      update={undefined}
      updateActionError=""
      updatePreparing={false}
      updateInstalling={false}
      onUpdateChange={none}
      onDownloadUpdate={none}
      onCancelUpdate={none}
      onInstallUpdate={none}
      focusUpdateRequest={undefined}
      focusSignatureRequest={undefined}
      onLayoutChange={none}
      onOpenWhatsNew={none}
      onRefresh={async () => setConnection(workspace.connection)}
      onNavigate={onNavigate}
    />
  )
}

/**
 * A second call in the same test is a new visit: all component state is gone, and only what was
 * kept outside it can still be there.
 */
async function open(): Promise<void> {
  cleanup()
  render(<Frame />)
  await settle()
}

/**
 * Throws unless exactly one button has that name, so each use is a check as well.
 */
const button = (name: string | RegExp): HTMLButtonElement => screen.getByRole('button', { name })
const click = (name: string | RegExp) => {
  fireEvent.click(button(name))
  return settle()
}
/** On whatever is there at the time. */
const doubleClick = async (target: () => HTMLElement) => {
  // `detail` is the browser's count of clicks in a row, 1 and then 2. The first answer has time to
  // arrive in between, so the second click meets the changed screen.
  for (const detail of [1, 2]) {
    fireEvent.mouseDown(target(), { detail })
    fireEvent.click(target(), { detail })
    await settle()
  }
}
const field = (name: string) => screen.getByLabelText<HTMLInputElement>(name)
/**
 * Sets the whole text at once and fires no blur. A test of what happens on leaving the field must
 * do that itself.
 */
const type = (name: string, text: string) => fireEvent.change(field(name), { target: { value: text } })
const problems = () => screen.queryAllByRole('alert').map(({ textContent }) => textContent)
const refuse = (sentence: string) => () => {
  throw new Error(sentence)
}

test.each([
  { known: 'nobody', missingConfig: ['id'], missingGoogleConfig: ['id'], offered: [] },
  { known: 'Google', missingConfig: ['id'], missingGoogleConfig: [], offered: [['google']] },
  { known: 'Microsoft', missingConfig: [], missingGoogleConfig: ['id'], offered: [['microsoft']] },
  { known: 'both', missingConfig: [], missingGoogleConfig: [], offered: [['microsoft'], ['google']] },
])('a new user can connect to whoever knows the application: $known', async ({ known: _, offered, ...missing }) => {
  // With `known` and `offered` taken out, `missing` holds just the two config lists of the row. An
  // empty list means that this provider can be offered.
  workspace.connection = { ...workspace.connection, ...missing, account: undefined, provider: undefined }
  // The refusal leaves the user without a mailbox, so the next Connect button is still there to be
  // pressed.
  fake.answers.connectMailbox = refuse('You closed the window.')
  await open()
  for (const each of screen.queryAllByRole('button', { name: 'Connect' })) {
    fireEvent.click(each)
    await settle()
  }
  expect(fake.calls('connectMailbox')).toEqual(offered)
  // Setup is the way out only where no provider is offered, which is the first row.
  expect(screen.queryAllByRole('button', { name: 'Open First-run setup' })).toHaveLength(offered.length ? 0 : 1)
})

test('a sign-in whose page was closed can be begun again, and no mailbox comes before the work profile', async () => {
  const { sync } = workspace.connection
  workspace.connection = { ...workspace.connection, sync: { ...sync, requiresReconnect: true } }
  await open()
  await click('Choose another mailbox')
  expect(onNavigate).toHaveBeenCalledWith('setup')
  // Held calls stay open until the test settles them, so after “Start again” two sign-ins are
  // under way.
  const signIns = fake.hold('connectMailbox')
  await click('Reconnect Outlook')
  await click('Start again')
  // The first one fails after the second has begun. Its late error must neither be shown nor end
  // the waiting for the second.
  signIns[0]?.fail('Another sign-in has begun.')
  await settle()
  expect(button('Waiting for browser…').ariaDisabled).toBe('true')
  // Changed before the answer is given, because the screen reads the connection again after a
  // sign-in.
  workspace.connection = { ...workspace.connection, sync }
  signIns[1]?.answer({ email: 'ana@example.com', folders: 2 })
  await settle()
  expect([button('Sync now').ariaDisabled, problems()]).toEqual([null, []])

  onNavigate.mockClear()
  workspace.connection = { ...workspace.connection, account: undefined }
  // With this role the profile still counts as unfinished, so setup is offered where connecting
  // would be. Several buttons may bear that name, and the first one will do.
  workspace.profile = { ...workspace.profile, role: 'executive' }
  await open()
  fireEvent.click(screen.getAllByRole('button', { name: 'Complete setup' })[0] as HTMLElement)
  expect(onNavigate).toHaveBeenCalledWith('setup')
})

test('a folder stays where it is when it is no longer watched, and a double click stops it once', async () => {
  await open()
  // The pattern fits the button under both its names. The second click lands on it when it already
  // offers to watch again, and must not do so.
  await doubleClick(() => button(/Inbox$/))
  expect(fake.calls('setFolderWatched')).toEqual([['Inbox', false]])
  const folders = screen.getAllByRole('button', { name: /^(Watch|Stop) / }).map(({ ariaLabel }) => ariaLabel)
  expect(folders).toEqual(['Watch Inbox', 'Watch Archive'])
})

test('a role is stored when its field loses the focus or goes, and stays when it can’t be', async () => {
  await open()
  // The blanks around the word are there to be trimmed: the field shows “CFO” once it is stored.
  type('Role', ' CFO ')
  fireEvent.blur(field('Role'))
  await settle()
  expect(field('Role').value).toBe('CFO')
  expect(screen.getByText(/^the CFO of Northwind Traders, .* applies to the next run$/)).toBeTruthy()

  type('Company', 'Northwind Rail')
  // No blur is fired here, so unmounting alone has to store the text.
  cleanup() // as when a key opens another view
  await settle()
  expect(workspace.profile).toMatchObject({ role: 'CFO', company: 'Northwind Rail' })

  await open()
  fake.answers.setProfile = refuse('The disk is full.')
  type('Role', 'CEO')
  fireEvent.blur(field('Role'))
  await settle()
  expect(problems()[0]).toMatch(/^Could not save the work profile: The disk is full\./)
  // The refused text stays in the field and is marked invalid; it does not fall back to the stored
  // “CFO”.
  expect([field('Role').value, field('Role').ariaInvalid]).toEqual(['CEO', 'true'])
})

test('a signature is kept in its box until it is stored, and Gmail’s takes its place only when asked', async () => {
  workspace.connection = { ...workspace.connection, provider: 'google' }
  fake.answers.setSignature = refuse('The connected mailbox changed. Your text is kept; check it, then Save again.')
  await open()
  type('Signature text', 'Ana\n\nNorthwind ')
  await click('Save')
  expect(problems()[0]).toMatch(/^Could not save the signature: The connected mailbox changed\./)
  await open() // another view was there in between
  // The draft has outlived the unmounted screen, down to the blank at its end.
  expect(field('Signature text').value).toBe('Ana\n\nNorthwind ')
  expect(screen.getByText('Unsaved changes')).toBeTruthy()
  const preview = screen.getByRole('group', { name: 'Preview' })
  // There is one paragraph for each line. The empty line becomes a lone line break, and the blank
  // after “Northwind” is not shown.
  expect([...preview.children].map((paragraph) => paragraph.textContent)).toEqual([
    'Your message…',
    '\n',
    'Ana',
    'Northwind',
  ])

  await click('Import from Gmail')
  // The focus goes to the choice that loses nothing. Escape does the same as Keep and gives the
  // focus back, and the bridge hears nothing until Replace is pressed.
  expect(document.activeElement).toBe(button('Keep'))
  fireEvent.keyDown(button('Keep'), { key: 'Escape' })
  expect(document.activeElement).toBe(button('Import from Gmail'))
  expect(fake.calls('importGmailSignature')).toEqual([])
  await click('Import from Gmail')
  await click('Replace')
  expect(field('Signature text').value).toBe('Ana, as Gmail knows her')
  expect(document.activeElement).toBe(field('Signature text'))

  // Puts back the answer that writes to the workspace, so this Save succeeds.
  fake.answers.setSignature = answersOf(workspace).setSignature
  await click('Save')
  expect(screen.getByText(/^Signature saved\./)).toBeTruthy()
  expect([workspace.signature, button('Save').ariaDisabled]).toEqual(['Ana, as Gmail knows her', 'true'])
})

test('a signature that could not be read is never written over', async () => {
  fake.answers.signature = refuse('The local store is not open.')
  await open()
  expect(problems()[0]).toMatch(/^Could not load the signature: The local store is not open\./)
  // An empty box that could be saved would replace a signature which the user has never seen. So
  // it can't be edited until a read succeeds.
  expect([field('Signature text').readOnly, button('Save').ariaDisabled]).toEqual([true, 'true'])
  workspace.signature = 'Ana'
  fake.answers.signature = answersOf(workspace).signature
  await click('Retry')
  expect([field('Signature text').value, document.activeElement]).toEqual(['Ana', field('Signature text')])
})

test('quiet hours say when they are, and a setting that was not stored doesn’t move', async () => {
  await open()
  expect(screen.queryByLabelText('From')).toBeNull()
  fireEvent.click(screen.getByRole('switch', { name: 'Quiet hours' }))
  await settle()
  fireEvent.change(screen.getByLabelText('From'), { target: { value: '7' } })
  await settle()
  fireEvent.click(screen.getByLabelText('Let safety mail through'))
  await settle()
  // Only “From” was changed, and 06:00 was the end before. A start later than the end is accepted
  // and runs past midnight.
  expect(screen.getByText('07:00 to 06:00 · nothing comes through, including safety mail')).toBeTruthy()
  // Each call carries just the one setting that was touched.
  expect(fake.calls('setNotifications')).toEqual([
    [{ quietHours: true }],
    [{ quietFrom: 7 }],
    [{ safetyOverridesQuiet: false }],
  ])

  fake.answers.setNotifications = refuse('The disk is full.')
  fireEvent.click(screen.getByRole('switch', { name: 'Tray badge count' }))
  await settle()
  expect(problems()[0]).toMatch(/^Could not save notification settings: The disk is full\./)
  // The switch shows what is stored and not what was pressed, so it is still on.
  expect(screen.getByRole('switch', { name: 'Tray badge count' }).ariaChecked).toBe('true')
})

test('the sign-in of Codex outranks what was read before, and Jev says what it lacks', async () => {
  workspace.routes = codexRoutes(false)
  workspace.jev = { ...workspace.jev, hasAddress: false }
  await open()
  expect(screen.getByText('Codex is installed but not signed in.')).toBeTruthy()
  expect(screen.getByText(/Write it into the .env file as TOLVANE_JEV_URL/)).toBeTruthy()

  // Held only after `open`, whose own read has been answered. What is counted below is therefore
  // the second read.
  const reads = fake.hold('providerRoutes')
  workspace.jev = { ...workspace.jev, configured: true, review: true }
  await settle(15_000) // Jev’s status has changed, and the routes are read again
  expect(reads).toHaveLength(1)
  const signIns = fake.hold('connectAiProvider')
  await click('Connect Codex')
  await click('Start again')
  // “Start again” makes a second call, and that one passes true.
  expect(signIns[1]?.args).toEqual(['codex-cli', true])
  // The first sign-in still counts when it succeeds, although another has been begun since.
  signIns[0]?.answer(codexRoutes(true))
  // This read began before the sign-in and is answered after it. Its old news must not undo
  // “connected”.
  reads[0]?.answer(codexRoutes(false))
  await settle()
  expect(screen.getByText('connected')).toBeTruthy()
  expect(screen.queryByRole('button', { name: 'Connect Codex' })).toBeNull()
})

test('a key for Jev leaves the card with the click, whatever becomes of it', async () => {
  // The refusal repeats the key in its message. The screen must therefore show a sentence of its
  // own, or the key would stand in the alert.
  fake.answers.saveJevKey = refuse('Enter a valid Jev API key: 1234567')
  await open()
  type('API key', '1234567')
  await click('Save key')
  expect(field('API key').value).toBe('')
  expect(problems()).toEqual([
    'Could not update Jev. Check the key, OS credential storage, and connection, then retry.',
  ])
})

test('while Jev is asked, nothing on its card can be changed, and the focus stays', async () => {
  workspace.jev = { ...workspace.jev, configured: true }
  await open()
  const checks = fake.hold('checkJev')
  const reviewer = screen.getByRole<HTMLInputElement>('checkbox', { name: /^Reviewer · / })
  reviewer.focus()
  await click('Test Jev')
  fireEvent.click(reviewer)
  // An element that is really disabled can't be focused. So the box is only marked with
  // aria-disabled, and has to ignore the click itself.
  expect([reviewer.ariaDisabled, reviewer.checked, document.activeElement]).toEqual(['true', false, reviewer])
  expect(field('Replace API key').readOnly).toBe(true)
  checks[0]?.answer({ ok: true, message: 'Jev completed a synthetic decision.' })
  await settle()
  expect([reviewer.ariaDisabled, field('Replace API key').readOnly]).toEqual([null, false])
  expect(fake.calls('setJevStage')).toEqual([])
})

test('a bot is paired by letters that the user can send from their phone, and a late one starts again', async () => {
  const pairing: RemoteNotificationStatus = {
    state: 'pairing',
    kind: 'telegram',
    botUsername: 'ana_bot',
    pairingCode: 'kfjdwqpz',
    queuedCount: 0,
    requiresAction: true,
  }
  fake.answers.beginTelegramPairing = () => pairing
  fake.answers.completeTelegramPairing = refuse('Telegram pairing expired. Start it again with the bot token.')
  await open()
  type('Private bot token from BotFather', '123456:token')
  await click('Pair Telegram bot')
  expect(screen.getByText('/start kfjdwqpz')).toBeTruthy()
  await click(/^I sent/)
  expect(problems()[0]).toMatch(/^Telegram pairing expired\./)
  // Kept after the expiry, so that pairing can begin again below without the token being typed
  // once more.
  expect(field('Private bot token from BotFather').value).toBe('123456:token')

  fake.answers.completeTelegramPairing = () => {
    // Pairing also turns the alerts on in the store. The switch has to follow, though nobody has
    // pressed it.
    workspace.settings = { ...workspace.settings, remoteAlerts: true }
    workspace.channel = { ...pairing, state: 'connected', destinationLabel: 'Ana' }
    return workspace.channel
  }
  await click('Pair Telegram bot')
  await click(/^I sent/)
  expect(screen.getByText('Telegram connected')).toBeTruthy()
  expect(screen.getByRole('switch', { name: 'Remote email alerts' }).ariaChecked).toBe('true')
  expect(problems()).toEqual([])
})

test('a failed alert is told once, and shows what the connection needs until it works again', async () => {
  workspace.channel = { ...workspace.channel, state: 'connected', kind: 'slack', destinationLabel: 'Alerts' }
  const sentence = 'Slack no longer accepts this connection. Reconnect it in Connections.'
  // The failure is both stored with the channel and thrown to the caller. The sentence could thus
  // appear twice, as the state of the connection and as the answer to the click.
  fake.answers.testRemoteNotification = () => {
    workspace.channel = { ...workspace.channel, state: 'error', error: sentence }
    throw new Error(sentence)
  }
  await open()
  await click('Test alert')
  expect(screen.getByText('Slack needs attention')).toBeTruthy()
  expect(screen.getAllByText(sentence)).toHaveLength(1)
  workspace.channel = { ...workspace.channel, state: 'connected', error: undefined }
  // Nothing is pressed here: the screen asks for the status by itself within this time.
  await settle(15_000)
  expect(screen.getByText('Slack connected')).toBeTruthy()
})

test('the secret of a service is gone from its field once that has replaced the one before', async () => {
  workspace.channel = { ...workspace.channel, state: 'connected', kind: 'telegram', destinationLabel: 'Ana' }
  const webhook = 'Official Slack incoming webhook URL'
  fake.answers.connectRemoteWebhook = refuse('Enter the complete Slack incoming webhook URL.')
  await open()
  fireEvent.click(field('Slack'))
  type(webhook, 'hooks')
  await click('Test and connect Slack')
  // A refused entry stays, so that it can be corrected. Only success empties the field.
  expect(field(webhook).value).toBe('hooks')
  fake.answers.connectRemoteWebhook = (kind) => ({ ...workspace.channel, kind })
  button('Test and connect Slack').focus()
  await click('Test and connect Slack')
  expect(screen.getByText('Slack connected')).toBeTruthy()
  expect(field(webhook).value).toBe('')
  // The focus must not be lost when the connection changes; it moves on to this control.
  expect(document.activeElement?.textContent).toBe('Replace this connection')
})

test('a double click removes one rule, and a rule that was being written is there again', async () => {
  // The rules are made through the bridge, as the screen would make them. The last answer lists
  // both.
  workspace.rules = await Promise.all(['Insurer', 'Lease'].map((text) => fake.tolvane.addNotificationRule(text))).then(
    (answers) => answers.at(-1) ?? [],
  )
  await open()
  // Once “Insurer” is gone, the first Remove button is that of “Lease”. The second click lands
  // there and must not remove it too.
  await doubleClick(() => screen.getAllByRole('button', { name: /^Remove “/ })[0] as HTMLElement)
  expect(workspace.rules.map(({ text }) => text)).toEqual(['Lease'])

  type('New notification rule', 'Tell me of')
  await open()
  expect(field('New notification rule').value).toBe('Tell me of')
  await click('Add rule')
  expect(workspace.rules.map(({ text }) => text)).toEqual(['Lease', 'Tell me of'])
  // The kept draft is cleared as well once its rule has been added.
  expect(field('New notification rule').value).toBe('')
})

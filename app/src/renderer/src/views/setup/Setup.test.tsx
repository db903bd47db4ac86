import { act, cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { BackfillState } from '#shared/views/memory.ts'
import { PERSONAL } from '../../testing/personal-profile.ts'
import { Setup } from './Setup.tsx'
import { answersOf, codexRoutes, type Installation, newInstallation } from './testing/new-user.ts'

let system: Installation
let fake: FakeBridge
const onNavigate = vi.fn()

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
  system = newInstallation()
  fake = new FakeBridge(answersOf(system))
  vi.stubGlobal('tolvane', fake.tolvane)
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  onNavigate.mockClear()
})

const settle = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

/** The frame, which reads the connection when Setup asks for it. */
function Frame() {
  const [connection, setConnection] = useState(system.connection)
  return (
    <Setup
      status={undefined}
      connection={connection}
      onRefresh={async () => setConnection(system.connection)}
      onNavigate={onNavigate}
    />
  )
}

async function open(): Promise<void> {
  cleanup()
  render(<Frame />)
  await settle()
}

/** The mailbox and the models are connected, and there is sent mail to learn from. */
async function openConnected(history: Partial<BackfillState> = {}): Promise<void> {
  system.profile = PERSONAL
  system.routes = codexRoutes(true)
  system.history = { phase: 'idle', availableMessages: 40, canBatch: false, ...history }
  system.connection = { ...system.connection, missingConfig: [], missingGoogleConfig: [] }
  await fake.tolvane.connectMailbox('microsoft')
  await open()
}

const type = (label: string | RegExp, text: string) =>
  fireEvent.change(screen.getByLabelText(label), { target: { value: text } })
const button = (name: string): HTMLButtonElement => screen.getByRole('button', { name })
const click = (name: string) => {
  fireEvent.click(button(name))
  return settle()
}
const steps = () => screen.getAllByRole('heading', { level: 2 }).map(({ textContent }) => textContent)
const buttons = () => screen.getAllByRole('button').map(({ textContent }) => textContent)
/** The step that the heading stands in. */
const step = (title: string) => within(screen.getByRole('heading', { name: title }).closest('li') as HTMLElement)
const refuse = (sentence: string) => () => {
  throw new Error(sentence)
}

test('a new user is led from their profile to a mailbox on which the agents may work', async () => {
  await open()
  expect(steps()[0]).toBe('Tell the agents who they work for')
  expect(screen.getByLabelText<HTMLInputElement>(/Your role/).value).toBe('')
  expect(button('Save and continue').disabled).toBe(true)
  type(/Your role/, ' COO ')
  type(/^Company/, 'Northwind Traders')
  type(/Where you operate/, 'Vellmark, Canada')
  type(/The company, in/, 'a regional industrial distributor')
  await click('Save and continue')
  expect(system.profile).toEqual(PERSONAL)

  await click('Gmail')
  expect(steps().slice(0, 2)).toEqual(['The agents know who they work for', 'Register TolvaneMail with Google'])
  type('Client ID', '1-a.apps.googleusercontent.com')
  type('Client secret', 'secret')
  fireEvent.keyDown(screen.getByLabelText('Client secret'), { key: 'Enter' })
  await settle()
  await click('Sign in')
  expect(fake.calls('connectMailbox')).toEqual([['google']])
  expect(screen.getByText('ana@example.com · 2 folders watched')).toBeTruthy()

  await click('Connect Codex')
  expect(screen.queryByRole('region', { name: 'Setup complete' })).toBeNull()
  await click('I reviewed these limits')
  await click('Open Triage')
  expect(onNavigate).toHaveBeenCalledWith('triage')
})

test('a refused form says why beside its button and keeps what was typed', async () => {
  fake.answers.setProfile = refuse('The disk is full.')
  fake.answers.saveGraphConfig = refuse('Both ids are required.')
  await open()
  for (const label of [/Your role/, /^Company/, /Where you operate/, /The company, in/]) type(label, 'Lyon')
  await click('Save and continue')
  expect(screen.getByRole('alert').textContent).toBe('The disk is full.')
  expect(screen.getByLabelText<HTMLInputElement>(/Your role/).value).toBe('Lyon')

  system.profile = PERSONAL
  await open()
  type('Directory (tenant) ID', 'common')
  fireEvent.keyDown(screen.getByLabelText('Directory (tenant) ID'), { key: 'Enter' })
  await settle()
  expect(screen.getByRole('alert').textContent).toBe('Both ids are required.')
  expect(screen.getByLabelText<HTMLInputElement>('Directory (tenant) ID').value).toBe('common')
  expect(document.activeElement).toBe(screen.getByLabelText('Application (client) ID'))

  fake.answers.saveGraphConfig = refuse('The Directory (tenant) ID should be a GUID.')
  type('Application (client) ID', '11111111-2222-3333-4444-555555555555')
  fireEvent.keyDown(screen.getByLabelText('Application (client) ID'), { key: 'Enter' })
  await settle()
  const marks = screen.getAllByRole('textbox').filter((field) => field.ariaInvalid === 'true')
  expect(marks).toEqual([screen.getByLabelText('Directory (tenant) ID')])
})

test('a failed action shows at its step, until the next one', async () => {
  await openConnected()
  fake.answers.startBackfill = refuse('The store is busy.')
  fake.answers.setAgentAutonomy = refuse('This level is locked.')
  await click('Read my history')
  const history = step('Learn from your history (optional)')
  expect(history.getByRole('alert').textContent).toContain('Could not complete that setup action: The store is busy.')
  await click('Skip for now')
  fireEvent.click(screen.getAllByRole('button', { name: 'Suggest only' })[0] as HTMLElement)
  await settle()
  expect(screen.getAllByRole('alert')).toHaveLength(1)
  const limits = step('Review how far agents can go')
  expect(limits.getByRole('alert').textContent).toContain('Could not save the autonomy setting: This level is locked.')
  await click('Retry loading setup')
  expect(screen.queryByRole('alert')).toBeNull()
})

test('what can’t be read holds up nothing else, and is read again on demand', async () => {
  fake.answers.providerRoutes = refuse('The routing file is damaged.')
  await open()
  expect(screen.getByRole('alert').textContent).toContain(
    'Could not load AI provider routes: The routing file is damaged.',
  )
  type(/Your role/, 'COO')
  fake.answers.providerRoutes = () => codexRoutes(true)
  await click('Retry loading setup')
  expect(screen.queryByRole('alert')).toBeNull()
  expect(steps()).toContain('AI providers are ready')
  expect(screen.getByLabelText<HTMLInputElement>(/Your role/).value).toBe('COO')
})

test('Codex is offered once it is known not to be connected', async () => {
  const reads = fake.hold('providerRoutes')
  system.profile = PERSONAL
  system.connection = { ...system.connection, missingConfig: [] }
  await fake.tolvane.connectMailbox('microsoft')
  await open()
  expect(step('AI providers').getByText(/^Checking the Codex CLI/)).toBeTruthy()
  expect(buttons()).not.toContain('Connect Codex')
  reads[0]?.answer(codexRoutes(false))
  await settle()
  expect(buttons()).toContain('Connect Codex')
})

test('a route that isn’t ready is named, and only Codex is signed in from here', async () => {
  await openConnected()
  const reason = 'Claude Code is not signed in. Run `claude` once and sign in with `/login`.'
  system.routes = system.routes.map((route, index) =>
    index > 0 ? { ...route, target: 'claude-cli', available: false, reason } : route,
  )
  await open()
  expect(step('Connect Claude Code').getByText(reason)).toBeTruthy()
  expect(buttons()).not.toContain('Connect Codex')
})

test('a sign-in to Codex whose tab was closed can be begun again', async () => {
  await openConnected()
  system.routes = codexRoutes(false)
  await open()
  const signIns = fake.hold('connectAiProvider')
  await click('Connect Codex')
  await click('Start again')
  expect(signIns.map(({ args }) => args)).toEqual([['codex-cli'], ['codex-cli', true]])
  expect(button('Waiting for browser…').ariaDisabled).toBe('true')
  signIns[0]?.answer(codexRoutes(true))
  await settle()
  expect(steps()).toContain('AI providers are ready')
})

test('a sign-in waits for the browser, and an expired one is renewed for the same mailbox', async () => {
  await openConnected()
  const { sync } = system.connection
  system.connection = { ...system.connection, provider: 'google', sync: { ...sync, requiresReconnect: true } }
  await open()
  const signIns = fake.hold('connectMailbox')
  await click('Reconnect Gmail')
  expect(signIns[0]?.args).toEqual(['google'])
  expect(button('Waiting for browser…').getAttribute('aria-disabled')).toBe('true')
  await click('Start again')
  signIns[0]?.fail('Another sign-in was started in place of this one.')
  await settle()
  expect(button('Waiting for browser…').getAttribute('aria-disabled')).toBe('true')
  signIns[1]?.fail('The sign-in was cancelled.')
  await settle()
  expect(step('Reconnect Gmail').getByRole('alert').textContent).toContain('The sign-in was cancelled.')
  expect(button('Reconnect Gmail').getAttribute('aria-disabled')).toBeNull()
})

test('a mistyped id can be corrected', async () => {
  await openConnected()
  const { sync } = system.connection
  system.connection = { ...system.connection, account: undefined, sync: { ...sync, requiresReconnect: false } }
  await open()
  const signIns = fake.hold('connectMailbox')
  await click('Sign in') // a provider that doesn't know the id says so in the browser, and never comes back
  await click('Correct the ids')
  await click('Keep the ids')
  expect(steps()[1]).toBe('Sign in to Outlook')
  button('Correct the ids').focus()
  await click('Correct the ids')
  expect(document.activeElement).toBe(screen.getByLabelText('Application (client) ID'))
  type('Application (client) ID', '11111111-2222-3333-4444-555555555555')
  type('Directory (tenant) ID', 'common')
  fireEvent.keyDown(screen.getByLabelText('Directory (tenant) ID'), { key: 'Enter' })
  await settle()
  expect(fake.calls('saveGraphConfig').at(-1)).toEqual(['11111111-2222-3333-4444-555555555555', 'common'])
  expect(steps()[1]).toBe('Sign in to Outlook')
  expect(signIns).toHaveLength(2) // the browser opens again, with the new ids
})

test('who has disconnected their mailbox can go to one of the other provider', async () => {
  await openConnected()
  expect(buttons()).not.toContain('Gmail')
  const { sync } = system.connection
  system.connection = {
    ...system.connection,
    missingGoogleConfig: ['TOLVANE_GOOGLE_CLIENT_ID'],
    sync: { ...sync, requiresReconnect: true },
  }
  await open()
  await click('Gmail')
  expect(steps()[1]).toBe('Register TolvaneMail with Google')
  system.connection = { ...system.connection, missingGoogleConfig: [] }
  await open()
  await click('Gmail')
  expect(steps()[1]).toBe('Sign in to Gmail')
  fake.answers.connectMailbox = answersOf(system).connectMailbox
  await click('Sign in')
  expect(fake.calls('connectMailbox').at(-1)).toEqual(['google'])
})

test('without a keyring there is neither form nor sign-in', async () => {
  system.profile = PERSONAL
  system.connection = { ...system.connection, canSignIn: false }
  await open()
  expect(buttons()).toEqual(['Save and continue', 'Outlook', 'Gmail'])
  expect(step('Sign in to Outlook').getByText(/^Unavailable: this machine has no OS keychain/)).toBeTruthy()
})

test.each<[Partial<BackfillState>, string[]]>([
  [{ phase: 'idle' }, ['Read my history', 'Skip for now']],
  [{ phase: 'idle', availableMessages: 0 }, []],
  [{ phase: 'processing' }, ['Cancel']],
  [{ phase: 'paused' }, ['Resume', 'Skip for now']],
  [{ phase: 'failed' }, ['Read my history', 'Skip for now']],
  [{ phase: 'failed', availableMessages: 0 }, ['Skip for now']],
  [{ phase: 'done' }, []],
])('the history offers what can be done with it: %o', async (history, expected) => {
  await openConnected(history)
  const offered = step('Learn from your history (optional)').queryAllByRole('button')
  expect(offered.map(({ textContent }) => textContent)).toEqual(expected)
})

test('sent mail that arrives later is noticed, and skipping it holds', async () => {
  await openConnected({ availableMessages: 0 })
  expect(screen.queryByRole('button', { name: 'Skip for now' })).toBeNull()
  system.history = { ...system.history, availableMessages: 3 }
  await settle(20_000)
  await click('Skip for now')
  await open()
  expect(steps()).toContain('History pass skipped for now')
  await click('Reconsider history pass')
  await open()
  expect(steps()).toContain('Learn from your history (optional)')
})

test('sent mail that a sync has just brought is offered at once', async () => {
  await openConnected({ availableMessages: 0 })
  cleanup()
  const setup = (lastSyncAt?: string) => {
    const sync = { ...system.connection.sync, lastSyncAt }
    const connection = { ...system.connection, sync }
    return <Setup status={undefined} connection={connection} onRefresh={async () => {}} onNavigate={onNavigate} />
  }
  const { rerender } = render(setup())
  await settle()
  system.history = { ...system.history, availableMessages: 3 }
  rerender(setup('2026-03-02T09:00:00Z'))
  await settle()
  expect(button('Read my history')).toBeTruthy()
})

test('the limits are confirmed as they were seen: any change asks again', async () => {
  await openConnected({ phase: 'done' })
  await click('I reviewed these limits')
  await open()
  expect(steps()).toContain('Agent limits reviewed')

  fireEvent.click(screen.getAllByRole('button', { pressed: true })[0] as HTMLElement)
  await settle()
  await click('I reviewed these limits')
  system.agents = system.agents.map((agent) => ({ ...agent, confidenceFloor: 0.85 }))
  await open()
  expect(screen.getAllByText('Under 85% → held for you')).toHaveLength(6)
  expect(button('I reviewed these limits')).toBeTruthy()
})

test('where the browser keeps nothing, Setup can be finished all the same', async () => {
  vi.stubGlobal('localStorage', undefined)
  await openConnected()
  await click('Skip for now')
  await click('I reviewed these limits')
  expect(screen.getByRole('region', { name: 'Setup complete' })).toBeTruthy()
})

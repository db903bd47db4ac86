/*
 * Exercises the backup card and its dialog against a fake bridge, from the opening button to the
 * final message. Calls to the bridge are held back, so that each test decides when and how one is
 * answered and can look at the dialog in between. The held calls are numbered in the order they
 * were made, so the order of presses in a test matters. Between them the tests cover the password
 * rules, a backup with its retries, and a restore that ends in a restart.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { LocalBackup } from './LocalBackup.tsx'

let fake: FakeBridge
// Each test gets its own fake, so recorded calls do not carry over. The returned function is run
// by Vitest after the test and takes the stubbed global away again.
beforeEach(() => {
  fake = new FakeBridge()
  vi.stubGlobal('tolvane', fake.tolvane)
  render(<LocalBackup />)
  return () => vi.unstubAllGlobals()
})

const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
const isDisabled = (name: string) => (screen.getByRole('button', { name }) as HTMLButtonElement).disabled
/**
 * The async `act` lets the promise handlers and the state updates that follow an answer finish
 * before the next expectation reads the page.
 */
const settle = (work: () => void) => act(async () => work())

const PASSWORD = 'Create a backup password'
const CONFIRMATION = 'Confirm the backup password'

// The first row has 9 characters and is refused although both fields agree; the second has 10 and
// passes. In the last two the password is long enough but the confirmation differs, and then the
// mismatch replaces the length rule as the hint.
test.each([
  ['nine char', 'nine char', true, 'Use at least 10 characters. This password cannot be recovered.'],
  ['ten chars!', 'ten chars!', false, 'Use at least 10 characters. This password cannot be recovered.'],
  ['ten chars!', '', true, 'The passwords do not match.'],
  ['ten chars!', 'ten chars', true, 'The passwords do not match.'],
])('"%s" confirmed as "%s" is refused: %s', (password, confirmation, isRefused, hint) => {
  press('Back up local data')
  type(PASSWORD, password)
  type(CONFIRMATION, confirmation)
  expect(isDisabled('Choose save location')).toBe(isRefused)
  expect(screen.getByRole('status').textContent).toBe(hint)
  // An empty confirmation blocks the submit but is not marked invalid, since the user may not have
  // got to it yet.
  const isInvalid = confirmation !== '' && confirmation !== password
  expect(screen.getByLabelText(CONFIRMATION).getAttribute('aria-invalid')).toBe(String(isInvalid))
})

test('a backup keeps its dialog open until it is written, also after a cancelled choice or a full disk', async () => {
  const calls = fake.hold('backupStore')
  press('Back up local data')
  type(PASSWORD, 'ten chars!')
  type(CONFIRMATION, 'ten chars!')
  press('Choose save location')
  // While the call is held, neither another press nor Escape may do anything. The count of calls
  // at the end would show a second backup, and the next steps need the dialog still open.
  press('Creating backup…')
  fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
  expect([isDisabled('Cancel'), isDisabled('Close')]).toEqual([true, true])
  await settle(() => calls[0]?.answer({ status: 'cancelled' }))

  expect(screen.queryByRole('alert')).toBeNull()
  // The confirmation field has no key handler, so it is Enter in the password field that makes the
  // second call.
  fireEvent.keyDown(screen.getByLabelText(CONFIRMATION), { key: 'Enter' })
  fireEvent.keyDown(screen.getByLabelText(PASSWORD), { key: 'Enter' })
  await settle(() => calls[1]?.fail('ENOSPC: no space left on device, write'))
  expect(screen.getByText('ENOSPC: no space left on device, write')).toBeTruthy()
  expect(document.activeElement?.textContent).toBe('Choose save location') // the password is not to blame
  press('Choose save location')
  await settle(() => calls[2]?.answer({ status: 'created', fileName: 'mine.tolvanebackup' }))
  // Three calls for three real attempts: the cancelled, the failed and the successful one. Each
  // carries the same password, which shows that it survived the first two.
  expect(fake.calls('backupStore')).toEqual(Array(3).fill(['ten chars!']))
  expect(screen.queryByRole('dialog')).toBeNull()
  expect(screen.getByRole('status').textContent).toBe('Backup saved as mine.tolvanebackup.')
})

test('a restore can be tried again with another password, and then only ends with the application', async () => {
  const calls = fake.hold('restoreStore')
  press('Restore backup')
  const field = screen.getByLabelText('Backup password')
  expect(document.activeElement).toBe(field)
  type('Backup password', 'wrong horse')
  press('Choose backup to restore')
  await settle(() => calls[0]?.fail('That backup password is incorrect, or the backup file is damaged.'))
  expect(screen.getByText('That backup password is incorrect, or the backup file is damaged.')).toBeTruthy()
  // The field was disabled during the call, so this focus has been given back to it after the
  // failure.
  expect(document.activeElement).toBe(field)

  type('Backup password', 'correct horse')
  press('Choose backup to restore')
  await settle(() => calls[1]?.answer({ status: 'restarting', fileName: 'mine.tolvanebackup' }))
  expect(screen.getByText('Backup verified. TolvaneMail is restarting…')).toBeTruthy()
  // A press during the restart must not start another restore, which the two recorded calls below
  // confirm.
  press('Restarting…')
  expect([isDisabled('Cancel'), isDisabled('Close')]).toEqual([true, true])
  expect(fake.calls('restoreStore')).toEqual([['wrong horse'], ['correct horse']])
})

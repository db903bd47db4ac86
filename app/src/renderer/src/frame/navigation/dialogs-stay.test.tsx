/*
 * Checks that a move by history or address waits while a backup dialog has something to lose, and
 * is made once the dialog is closed. A small frame joins the navigation hook to the backup
 * section, and a fake bridge keeps the backup running until the test ends it. The section is drawn
 * in one view only, so a move that didn't wait would take the dialog with it.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { LocalBackup } from '../../views/connections/backup/LocalBackup.tsx'
import { useNavigation } from './use-navigation.ts'

let fake: FakeBridge
beforeEach(() => {
  fake = new FakeBridge()
  vi.stubGlobal('tolvane', fake.tolvane)
  // Must come before the render, because the hook reads its first place from the address. The
  // click then adds an entry for settings, so one step back leads to triage.
  window.history.replaceState(null, '', '#triage')
  render(<Frame />)
  fireEvent.click(screen.getByText('Connections'))
  return () => vi.unstubAllGlobals()
})

function Frame() {
  const { view, navigate } = useNavigation(false)
  return (
    <>
      <h1>{view}</h1>
      <button type="button" onClick={() => navigate('settings')}>
        Connections
      </button>
      {view === 'settings' && <LocalBackup />}
    </>
  )
}

/**
 * Finds the heading also while an open dialog hides the rest of the page from assistive
 * technology.
 */
const shown = () => screen.getByRole('heading', { level: 1, hidden: true }).textContent
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))
const type = (label: string) => fireEvent.change(screen.getByLabelText(label), { target: { value: 'ten chars!' } })
const moved = (move: () => void) =>
  act(async () => {
    // The event comes some time after the move, so the listener has to stand before it.
    const hasMoved = new Promise((resolve) => window.addEventListener('popstate', resolve, { once: true }))
    move()
    await hasMoved
  })

test('a backup stays in view to its end, and its failure until the user has closed the dialog', async () => {
  const backups = fake.hold('backupStore')
  press('Back up local data')
  type('Create a backup password')
  type('Confirm the backup password')
  press('Choose save location')
  await moved(() => window.history.back())
  expect(shown()).toBe('settings')
  await act(async () => backups[0]?.fail('No space left on device.'))
  await moved(() => window.location.assign('#brief'))
  expect(screen.getByText('No space left on device.')).toBeTruthy()
  press('Cancel')
  // Two moves have waited, to triage and then to brief. Each reads the address only when it is
  // carried out, so both end at brief.
  expect(shown()).toBe('brief')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('what is being typed keeps the dialog, one without a word goes with its view', async () => {
  press('Restore backup')
  await moved(() => window.location.assign('#brief'))
  expect(shown()).toBe('brief')
  press('Connections')
  press('Restore backup')
  type('Backup password')
  await moved(() => window.history.back())
  expect(shown()).toBe('settings')
  press('Cancel')
  expect(shown()).toBe('brief')
})

/*
 * Renders the chips and the guide to check how a locked level and a refused change are shown.
 * Nothing here stores a level: the tests hand in the agent and watch `onChange`.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { AutonomyChips } from './AutonomyChips.tsx'
import { AutonomyGuide } from './AutonomyGuide.tsx'

/**
 * An entry is what locks a level, and its text is the reason.
 */
const LOCKED = { unavailable: { auto_low_risk: 'Automatic sending is unavailable.' } }

test('a level that is locked can’t be chosen, and says why', () => {
  render(
    <>
      <AutonomyGuide availability={LOCKED} />
      <AutonomyChips agent={{ autonomy: 'draft' }} availability={LOCKED} onChange={() => {}} />
    </>,
  )
  const locked: HTMLButtonElement = screen.getByRole('button', { name: 'Auto-send low risk' })
  expect([locked.disabled, locked.title]).toEqual([true, 'Automatic sending is unavailable.'])
  // `getByText` fails on two matches, so the reason may stand only once as text. The button’s
  // title doesn’t count.
  expect(screen.getByText('Automatic sending is unavailable.')).toBeTruthy()
  expect(screen.getByText('Locked in this release — no agent can send email.')).toBeTruthy()
})

test('the pressed chip moves with the agent, and a refusal shows until the next click', async () => {
  // Only the first call is refused, so the second click can clear the alert.
  const change = vi.fn().mockRejectedValueOnce(new Error('The local store is not open.'))
  const open = { unavailable: {} }
  render(<AutonomyChips agent={{ autonomy: 'draft' }} availability={open} onChange={change} />)
  fireEvent.click(screen.getByRole('button', { name: 'Auto-send low risk' }))
  expect((await screen.findByRole('alert')).textContent).toBe('The local store is not open.')
  // The agent passed in is still at `draft`, so the chip that was clicked is not pressed.
  const pressed = screen.getByRole('button', { pressed: true })
  expect(pressed.textContent).toBe('Draft, I approve')
  fireEvent.click(pressed)
  expect(change.mock.calls).toEqual([['auto_low_risk'], ['draft']])
  expect(screen.queryByRole('alert')).toBeNull()
})

/*
 * Checks which button `Tabs` marks as pressed, and that a click on the pressed one still reaches
 * `onSelect`.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Tabs } from './Tabs.tsx'

const tabs = [
  { id: 'all', label: 'All', count: 0 },
  { id: 'fyi', label: 'FYI' },
] as const

test('the pressed tab can be chosen again, and none is pressed before the view knows its own', () => {
  const select = vi.fn()
  const { rerender } = render(<Tabs tabs={tabs} active="all" onSelect={select} />)
  const pressed = screen.getByRole('button', { pressed: true })
  // A count of 0 is drawn too: only an undefined count, as for FYI, is left out.
  expect(pressed.textContent).toBe('All 0')
  fireEvent.click(pressed)
  expect(select).toHaveBeenCalledWith('all')
  rerender(<Tabs tabs={tabs} active={undefined} onSelect={select} />)
  expect(screen.queryByRole('button', { pressed: true })).toBeNull()
})

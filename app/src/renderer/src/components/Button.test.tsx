/*
 * Checks the soft way of disabling a button, in which it stays focusable and its clicks are
 * swallowed.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { Button } from './Button.tsx'

test('a button that its own click disables keeps the focus and does nothing more', () => {
  const save = vi.fn()
  const submit = vi.fn()
  render(
    <form onSubmit={submit}>
      <Button type="submit" disabled focusableWhenDisabled onClick={save}>
        Saving…
      </Button>
    </form>,
  )
  const button = screen.getByRole('button')
  button.focus()
  // The button isn't natively disabled, so this click does reach its handler, which must cancel it
  // to keep the form from submitting.
  fireEvent.click(button)
  expect(document.activeElement).toBe(button)
  expect(button.getAttribute('aria-disabled')).toBe('true')
  expect(save).not.toHaveBeenCalled()
  expect(submit).not.toHaveBeenCalled()
})

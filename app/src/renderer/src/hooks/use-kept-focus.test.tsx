import { render, screen } from '@testing-library/react'
import { useRef } from 'react'
import { expect, test } from 'vitest'
import { useKeptFocus } from './use-kept-focus.ts'

function Steps({ buttons }: { readonly buttons: readonly string[] }) {
  const around = useRef<HTMLDivElement>(null)
  useKeptFocus(around)
  return (
    <div ref={around}>
      {buttons.map((name) => (
        <p key={name}>
          <button type="button">{name}</button>
        </p>
      ))}
    </div>
  )
}

test('the focus goes from what is gone to what comes next, unless the user had left it', async () => {
  const { rerender } = render(<Steps buttons={['Save', 'Sign in', 'Connect']} />)
  const focusedWithout = async (name: string, ...left: string[]) => {
    rerender(<Steps buttons={left} />)
    await Promise.resolve()
    return `${name} → ${document.activeElement?.textContent}`
  }
  screen.getByText('Save').focus()
  expect(await focusedWithout('Save', 'Sign in', 'Connect')).toBe('Save → Sign in')
  screen.getByText('Connect').focus()
  expect(await focusedWithout('Connect', 'Sign in')).toBe('Connect → Sign in')
  screen.getByText('Sign in').blur()
  await Promise.resolve()
  await focusedWithout('Sign in', 'Open')
  expect(document.activeElement).toBe(document.body)
})

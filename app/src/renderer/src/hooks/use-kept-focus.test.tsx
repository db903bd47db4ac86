import { render, screen } from '@testing-library/react'
import { useRef } from 'react'
import { expect, test } from 'vitest'
import { inertBackground } from '../components/dialog/inert-background.ts'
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

function Offers({ decided }: { readonly decided: readonly string[] }) {
  const around = useRef<HTMLDivElement>(null)
  useKeptFocus(around, { cards: '.offer' })
  return (
    <div ref={around}>
      {['Hide', 'Snooze'].map((name) => (
        <article key={`${name} ${decided.includes(name)}`} className="offer" aria-label={name}>
          <p>
            <button type="button">{decided.includes(name) ? 'Undo' : `${name} it`}</button>
          </p>
        </article>
      ))}
    </div>
  )
}

test('no other button comes under a key that has just decided about a card', async () => {
  const { rerender } = render(<Offers decided={[]} />)
  for (const [name, decided] of [
    ['Hide', ['Hide']],
    ['Snooze', ['Hide', 'Snooze']],
  ] as const) {
    screen.getByText(`${name} it`).focus()
    rerender(<Offers decided={decided} />)
    await Promise.resolve()
    expect(document.activeElement).toBe(screen.getByRole('article', { name }))
  }
})

test('what goes while a dialog covers it has handed the focus on when the dialog has gone', async () => {
  const { rerender } = render(<Steps buttons={['Save', 'Sign in', 'Connect']} />)
  screen.getByText('Sign in').focus()
  const dialog = document.body.appendChild(document.createElement('button'))
  dialog.focus()
  const wakeBackground = inertBackground(dialog)
  await Promise.resolve()
  rerender(<Steps buttons={['Save', 'Connect']} />)
  await Promise.resolve()
  expect(document.activeElement).toBe(dialog)
  wakeBackground()
  dialog.remove()
  await Promise.resolve()
  expect(document.activeElement?.textContent).toBe('Connect')
})

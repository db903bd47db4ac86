import { act, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { Dialog } from './Dialog.tsx'

const close = vi.fn()
const EXIT_MS = 180 // no animation runs here, so the exit lasts as long as it may

beforeEach(() => {
  vi.useFakeTimers()
  close.mockClear()
  return () => vi.useRealTimers()
})

const pressEscape = () => fireEvent.keyDown(screen.getByRole('dialog'), { key: 'Escape' })
const wait = (waitMs: number) => act(() => vi.advanceTimersByTimeAsync(waitMs))

test('the owner hears once that the dialog has closed, when the exit is over', async () => {
  render(
    <Dialog title="Owner" onClose={close}>
      <input />
    </Dialog>,
  )
  pressEscape()
  pressEscape()
  await wait(EXIT_MS - 1)
  expect(close).not.toHaveBeenCalled()
  await wait(1)
  pressEscape()
  await wait(EXIT_MS)
  expect(close).toHaveBeenCalledOnce()
})

test('it stays open for as long as its owner refuses, and asks one question at a time', async () => {
  const answers = [Promise.withResolvers<boolean>(), Promise.withResolvers<boolean>(), Promise.withResolvers<boolean>()]
  const beforeClose = vi.fn(() => answers[beforeClose.mock.calls.length - 1]?.promise ?? false)
  render(
    <Dialog title="Task" beforeClose={beforeClose} onClose={close}>
      <input />
    </Dialog>,
  )
  pressEscape()
  fireEvent.click(screen.getByRole('button', { name: 'Close' }))
  expect(beforeClose).toHaveBeenCalledTimes(1)
  answers[0]?.resolve(false)
  await wait(0)
  pressEscape()
  answers[1]?.reject(new Error('The store is busy.'))
  await wait(0)
  await wait(EXIT_MS)
  expect(close).not.toHaveBeenCalled()
  pressEscape()
  answers[2]?.resolve(true)
  await wait(0)
  await wait(EXIT_MS)
  expect(close).toHaveBeenCalledOnce()
})

test.each([
  ['is busy', { isBusy: true }, 0],
  ['holds choices', { holdsChoices: true }, 1],
])('a dialog that %s is not closed by what would lose something', async (_, props, closed) => {
  render(
    <Dialog title="Labels" {...props} onClose={close}>
      <input />
    </Dialog>,
  )
  fireEvent.mouseDown(screen.getByRole('dialog').parentElement as HTMLElement)
  await wait(EXIT_MS)
  expect(close).not.toHaveBeenCalled()
  pressEscape()
  await wait(EXIT_MS)
  expect(close).toHaveBeenCalledTimes(closed)
})

test('the second of the two clicks that opened it neither closes it nor presses what is in it', async () => {
  const press = vi.fn()
  render(
    <Dialog title="New task" onClose={close}>
      <button type="button" onClick={press}>
        Add
      </button>
    </Dialog>,
  )
  const button = screen.getByRole('button', { name: 'Add' })
  for (const target of [screen.getByRole('dialog').parentElement as HTMLElement, button]) {
    fireEvent.mouseDown(target, { detail: 2 })
    fireEvent.click(target, { detail: 2 })
  }
  await wait(EXIT_MS)
  expect(close).not.toHaveBeenCalled()
  expect(press).not.toHaveBeenCalled()
  fireEvent.mouseDown(button, { detail: 1 })
  fireEvent.click(button, { detail: 1 })
  expect(press).toHaveBeenCalledOnce()
})

test('an answer that comes after the owner has removed the dialog closes nothing', async () => {
  const answer = Promise.withResolvers<boolean>()
  const { unmount } = render(
    <Dialog title="Task" beforeClose={() => answer.promise} onClose={close}>
      <input />
    </Dialog>,
  )
  pressEscape()
  unmount()
  answer.resolve(true)
  await wait(0)
  await wait(EXIT_MS)
  expect(close).not.toHaveBeenCalled()
})

test('a letter typed in it reaches neither its parents nor the window', () => {
  const behind = vi.fn()
  window.addEventListener('keydown', behind)
  render(
    // biome-ignore lint/a11y/noStaticElementInteractions: it stands for a row with keys of its own
    <div onKeyDown={behind}>
      <Dialog title="Task" onClose={close}>
        <input />
      </Dialog>
    </div>,
  )
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'e' })
  window.removeEventListener('keydown', behind)
  expect(behind).not.toHaveBeenCalled()
})

/** The first dialog's button opens a second one in its place. */
function Replaced() {
  const [shown, setShown] = useState('')
  return (
    <>
      <button type="button" onClick={() => setShown('Task')}>
        Open
      </button>
      {shown && (
        <Dialog key={shown} title={shown} onClose={() => setShown('')}>
          <button type="button" onClick={() => setShown('Thread')}>
            Read the thread
          </button>
        </Dialog>
      )}
    </>
  )
}

test('when one dialog takes the place of another, the focus goes back to where the first was opened from', async () => {
  render(<Replaced />)
  const opener = screen.getByRole('button', { name: 'Open' })
  const press = (name: string) => {
    const button = screen.getByRole('button', { name })
    button.focus()
    fireEvent.click(button)
  }
  press('Open')
  press('Read the thread')
  expect(screen.getByRole('dialog', { name: 'Thread' }).contains(document.activeElement)).toBe(true)
  pressEscape()
  await wait(EXIT_MS)
  expect(document.activeElement).toBe(opener)
})

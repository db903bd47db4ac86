import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { threadMessage } from '@tolvane/testkit/page/thread-message.ts'
import { StrictMode } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { rememberedUpdateView, restoreUpdateThread, takeUpdateThread } from '../window/resume.ts'
import { openable } from './openable.ts'
import { useThreadModal } from './use-thread-modal.tsx'

let bridge: FakeBridge

beforeEach(() => {
  bridge = new FakeBridge({ threadMessages: (id = '') => [threadMessage(id)], composeDrafts: () => [] })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

function Screen({ onClosed }: { readonly onClosed?: () => void }) {
  const { open, modal } = useThreadModal(undefined, onClosed)
  return (
    <>
      <div data-testid="row" {...openable(() => open({ threadId: 't1', subject: 'Racks', meta: 'Ana · Monday' }))}>
        Racks
        <label>
          <input /> Note
        </label>
        <button type="button">
          <b>Done</b>
        </button>
      </div>
      {modal}
    </>
  )
}

const isThere = () => screen.queryByRole('dialog') !== null

test('a row opens on a press, but not on one of its controls', async () => {
  render(<Screen />)
  for (const control of [screen.getByText('Done'), screen.getByRole('textbox'), screen.getByText('Note')]) {
    fireEvent.click(control)
    fireEvent.keyDown(control, { key: 'Enter' })
  }
  fireEvent.keyDown(screen.getByTestId('row'), { key: 'F10', shiftKey: true })
  expect(isThere()).toBe(false)
  expect(fireEvent.keyDown(screen.getByTestId('row'), { key: ' ' })).toBe(false) // the list doesn't scroll
  expect(await screen.findByText('The text of t1')).toBeTruthy()
})

test('words can be marked in a row without opening it', () => {
  render(<Screen />)
  const row = screen.getByTestId('row')
  const isOpenAfter = (marks: boolean) => {
    fireEvent.mouseDown(row)
    if (marks) document.getSelection()?.selectAllChildren(row)
    fireEvent.click(row)
    return isThere()
  }
  expect([isOpenAfter(true), isOpenAfter(false)]).toEqual([false, true])
})

test('an answer is to the newest mail on screen, not to one that has come since', async () => {
  bridge.answers.threadMessages = () => [threadMessage('m1'), threadMessage('m2', { isFromMe: true })]
  const created = bridge.hold('createComposeDraft')
  render(<Screen />)
  fireEvent.click(screen.getByTestId('row'))
  await screen.findByText('The text of m2')
  fireEvent.click(screen.getByRole('button', { name: 'Reply' }))
  await expect.poll(() => created[0]?.args).toMatchObject([{ threadId: 't1', sourceMessageId: 'm2' }])
})

test('a press that only ends beside the window leaves it open', async () => {
  const onClosed = vi.fn()
  render(<Screen onClosed={onClosed} />)
  fireEvent.click(screen.getByTestId('row'))
  expect(rememberedUpdateView().threadId).toBe('t1')
  const backdrop = screen.getByRole('dialog').parentElement as Element
  fireEvent.mouseDown(await screen.findByText('The text of t1'))
  fireEvent.mouseUp(backdrop)
  fireEvent.click(backdrop)
  expect(backdrop.getAttribute('data-closing')).toBe('false')
  fireEvent.mouseDown(backdrop)
  fireEvent.mouseDown(backdrop)
  await expect.poll(isThere).toBe(false) // no animation ends here
  expect(onClosed).toHaveBeenCalledTimes(1)
  expect(rememberedUpdateView().threadId).toBeUndefined()
})

test('the conversation that was open before an update opens over its own view, once', async () => {
  restoreUpdateThread({ view: 'board', threadId: 't7' })
  expect(takeUpdateThread('triage')).toBeUndefined()
  window.location.hash = '#board'
  const { unmount } = render(<Screen />, { wrapper: StrictMode })
  expect(await screen.findByRole('heading', { name: 'Racks' })).toBeTruthy()
  expect(await screen.findByText('The text of t7')).toBeTruthy()
  expect(rememberedUpdateView().threadId).toBe('t7')
  unmount()
  render(<Screen />)
  expect(isThere()).toBe(false)
})

test('one that is no longer there opens nothing', async () => {
  window.location.hash = '#board'
  const read = bridge.hold('threadMessages')
  restoreUpdateThread({ view: 'board', threadId: 't7' })
  render(<Screen />)
  await act(async () => read[0]?.answer([]))
  expect(read).toHaveLength(1)
  expect(isThere()).toBe(false)
})

test('one that comes back late doesn’t take the place of another', async () => {
  window.location.hash = '#board'
  const read = bridge.hold('threadMessages')
  restoreUpdateThread({ view: 'board', threadId: 't7' })
  render(<Screen />)
  fireEvent.click(screen.getByTestId('row'))
  await act(async () => read[0]?.answer([threadMessage('t7')]))
  expect(rememberedUpdateView().threadId).toBe('t1')
})

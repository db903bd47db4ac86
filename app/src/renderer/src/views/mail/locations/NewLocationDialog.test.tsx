/*
 * Drives the dialog through its form against a fake bridge whose requests stay open until a test
 * answers or fails them. That makes the time in between observable: what is locked, what was sent,
 * and what the user finds after a refusal. The first test sends nothing, and the second counts its
 * requests from index 0.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { NewLocationDialog } from './NewLocationDialog.tsx'

const bridge = new FakeBridge()
const requests = bridge.hold('createMailLocation')
const onClose = vi.fn()
const onCreated = vi.fn()
vi.stubGlobal('tolvane', bridge.tolvane)

beforeEach(() => {
  vi.clearAllMocks()
  render(
    <NewLocationDialog
      model="labels"
      providerName="Gmail"
      existingNames={['Vendors']}
      onClose={onClose}
      onCreated={onCreated}
    />,
  )
})

const field = () => screen.getByRole<HTMLInputElement>('textbox', { name: 'Name' })
const type = (value: string) => fireEvent.change(field(), { target: { value } })
const submit = () => fireEvent.submit(field())

test('nothing is asked for a name that is missing or taken', () => {
  type('  ')
  submit()
  type('vendors ')
  submit()
  expect(screen.getByRole('alert').textContent).toBe('A label named “vendors” already exists.')
  // A refusal selects the raw text, blank at the end included, so that typing replaces it.
  expect(field().selectionEnd).toBe('vendors '.length)
  type('vendors 2')
  expect(screen.queryByRole('alert')).toBeNull()
  expect(requests).toEqual([])
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(onClose).toHaveBeenCalledOnce()
})

test('while the provider is asked nothing else can be done, and a refusal leaves the name to be mended', async () => {
  type(' Claims ')
  submit()
  // The second submit arrives while the first request is open and must not send another, so one
  // entry is expected below, with the name trimmed.
  submit()
  fireEvent.keyDown(field(), { key: 'Escape' })
  fireEvent.click(screen.getByRole('button', { name: 'Cancel' }))
  expect(screen.getByRole('dialog').closest('[data-closing]')?.getAttribute('data-closing')).toBe('false')
  expect(requests.map(({ args }) => args)).toEqual([['Claims']])
  expect(onClose).not.toHaveBeenCalled()
  expect(field().readOnly).toBe(true)

  await act(async () => requests[0].fail('A label named “Claims” already exists in Gmail.'))
  expect(screen.getByRole('alert').textContent).toBe('A label named “Claims” already exists in Gmail.')
  expect([field().value, field().selectionStart, field().selectionEnd, field().readOnly]).toEqual([
    ' Claims ',
    0,
    8,
    false,
  ])

  // Nothing is typed before this: the refused name is still in the field and can be sent again, as
  // the second request.
  submit()
  const location = {
    id: 'l9',
    displayName: 'Claims',
    kind: 'label',
    parentId: null,
    systemRole: null,
    watched: false,
    canMoveTo: true,
  } as const
  await act(async () => requests[1].answer(location))
  // The owner is handed the location just as the bridge answered it.
  expect(onCreated.mock.calls).toEqual([[location]])
  expect(screen.getByRole('button', { name: 'Creating…' })).toBeTruthy() // until the owner removes the dialog
})

import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { NewTaskForm } from './NewTaskForm.tsx'

const add = () => act(async () => fireEvent.click(screen.getByRole('button', { name: 'Add task' })))
const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })

test('only what was written is handed on, without the space around it', async () => {
  const onSubmit = vi.fn(async () => {})
  const initial = { title: 'Call Ana', dueAt: '2026-03-29' }
  render(<NewTaskForm subject="Racks" initial={initial} onSubmit={onSubmit} onClose={() => {}} />)
  expect(screen.getByText('from “Racks”')).toBeTruthy()
  type('Whose it is', '  ')
  type('Details or definition of done', ' The 23rd. \n')
  await add()
  expect(onSubmit).toHaveBeenLastCalledWith({ ...initial, owner: undefined, details: 'The 23rd.' })

  type('What has to happen', ' ')
  await add()
  type('What has to happen', ' Call Bea ')
  type('Due', '0026-03-29') // a year that is half typed
  await add()
  expect(onSubmit).toHaveBeenCalledTimes(1)
  type('Due', '')
  await add()
  expect(onSubmit).toHaveBeenLastCalledWith({ title: 'Call Bea', details: 'The 23rd.' })
})

test.each([
  [{}, true],
  [{ isComposing: true }, false], // it ends a Japanese word
  [{ repeat: true }, false],
  [{ shiftKey: true }, false],
])('Enter with %j adds the task: %s', (event, adds) => {
  render(<NewTaskForm onSubmit={async () => {}} onClose={() => {}} />)
  const isLeftToTheBrowser = fireEvent.keyDown(screen.getByLabelText('What has to happen'), { key: 'Enter', ...event })
  expect(isLeftToTheBrowser).toBe(adds)
})

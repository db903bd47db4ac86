import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { beforeEach, expect, test, vi } from 'vitest'
import { menuable } from '../../components/context-menu/menu-anchor.ts'
import { useTaskRowMenu } from './use-task-row-menu.tsx'

const clearSelection = vi.fn()
const onChanged = vi.fn()
let bridge: FakeBridge

function View({ ticked }: { readonly ticked: readonly string[] }) {
  const menu = useTaskRowMenu({
    knownOwners: ['Ana', 'Ben', 'ben'],
    selection: new Set(ticked),
    clearSelection,
    actionIdFor: (taskId) => (taskId === '2' ? null : `created ${taskId}`), // that one was written by hand
    onChanged,
  })
  const target = { id: '1', title: 'Call', threadId: null, owner: 'Ben', dueAt: null, done: false }
  const row = menuable((at) => menu.openFor({ ...target, createdByActionId: 'created 1' }, at, () => {}))
  return (
    <>
      <article {...row}>Call</article>
      {menu.overlays}
    </>
  )
}

beforeEach(() => {
  vi.clearAllMocks()
  bridge = new FakeBridge({
    agentActivity: () => [],
    completeTask: (id) => (id === '2' ? null : `done ${id}`),
    setTaskOwner: (id) => `owner ${id}`,
    undoAction: () => {},
  })
  vi.stubGlobal('tolvane', bridge.tolvane)
})

const settled = () => act(async () => {})
const choose = async (item: string, ...ticked: string[]) => {
  render(<View ticked={ticked} />)
  fireEvent.contextMenu(screen.getByText('Call'))
  await settled()
  fireEvent.click(screen.getByRole('menuitem', { name: item }))
  await settled()
}
const said = () => screen.getByRole('status').textContent

test('a removal goes by what created each task, and has no way back', async () => {
  await choose('Remove 3 tasks', '3', '2', '1')
  expect(bridge.calls('undoAction')).toEqual([['created 3'], ['created 1']])
  expect(said()).toBe('Removed 2 tasks')
  expect(screen.queryByRole('button', { name: 'Undo' })).toBeNull()
  expect(clearSelection).toHaveBeenCalledOnce()
  expect(onChanged).toHaveBeenCalledOnce()
})

test('what was done to several tasks is undone in one press', async () => {
  await choose('Mark 3 tasks done', '3', '2', '1')
  expect(said()).toBe('Marked 2 tasks done')
  fireEvent.click(screen.getByRole('button', { name: 'Undo' }))
  await settled()
  expect(bridge.calls('undoAction')).toEqual([['done 1'], ['done 3']])
})

test.each([
  ['Ana', { name: 'Ana' }, ['1', 'Ana'], 'Handed it to Ana'],
  ['a name that differs in its case alone', { name: 'ben' }, ['1', 'ben'], 'Handed it to ben'],
  ['nobody', { name: 'Take it back' }, ['1', undefined], 'Took it back'],
  ['a name that was typed', { typed: ' Cleo ' }, ['1', 'Cleo'], 'Handed it to Cleo'],
  ['no name', { typed: ' ' }, ['1', undefined], 'Took it back'],
])('a task is handed to %s', async (_case, { name, typed }: { name?: string; typed?: string }, call, text) => {
  await choose('Reassign from Ben…', '3')
  expect(screen.queryByRole('button', { name: 'Ben' })).toBeNull() // who has it already
  const field = screen.getByLabelText('Or someone else')
  if (typed !== undefined) fireEvent.change(field, { target: { value: typed } })
  fireEvent.click(screen.getByRole('button', { name: name ?? 'Hand over' }))
  await settled()
  expect(bridge.calls('setTaskOwner')).toEqual([call])
  expect(said()).toBe(text)
})

test('a press beside the form closes it only while no name was typed', async () => {
  await choose('Reassign from Ben…', '3')
  const backdrop = screen.getByRole('dialog').parentElement as HTMLElement
  const press = async () => {
    fireEvent.mouseDown(backdrop)
    await settled()
    return backdrop.dataset.closing === 'true'
  }
  const type = (value: string) => fireEvent.change(screen.getByLabelText('Or someone else'), { target: { value } })
  type('Cleo')
  expect(await press()).toBe(false)
  type('Ben')
  expect(await press()).toBe(true)
})

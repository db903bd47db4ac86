import type { Wire } from '@tolvane/desktop/page/wire.ts'
import { expect, test, vi } from 'vitest'
import { CHANNEL } from '#shared/channels.ts'
import { makeBridge } from './make-bridge.ts'

function openBridge() {
  const wire = { request: vi.fn(), notify: vi.fn(), subscribe: vi.fn() } satisfies Wire
  return { wire, bridge: makeBridge(wire) }
}

test('a page gets one member for each channel, and each call travels on its own', () => {
  const { wire, bridge } = openBridge()
  const members = Object.entries(bridge) as [string, (...args: unknown[]) => unknown][]
  for (const [, call] of members) call('d1', 3, [])

  const used = [wire.request, wire.notify, wire.subscribe].flatMap(({ mock }) => mock.calls.map(([channel]) => channel))
  expect(used.sort()).toEqual(Object.values(CHANNEL).sort())
  const pushes = ['onAppCommand', 'onPrepareUpdateRestart', 'onReleaseUpdateRestart']
  expect(members.map(([name]) => name).filter((name) => !(name in CHANNEL))).toEqual(pushes)
})

test('what is left out keeps its place, and dropped files cross as files', () => {
  const { wire, bridge } = openBridge()
  bridge.board(undefined, 'branch:Harbour')
  expect(wire.request).toHaveBeenLastCalledWith('tolvane:board', [undefined, 'branch:Harbour'])

  const files = [new File(['plan'], 'plan.txt')]
  bridge.addDroppedComposeAttachments('d1', 3, files)
  expect(wire.request).toHaveBeenLastCalledWith('tolvane:add-dropped-compose-attachments', ['d1', 3], files)

  expect(bridge.finishUpdatePreparation('u1', true)).toBeUndefined()
  expect(wire.notify).toHaveBeenLastCalledWith('tolvane:finish-update-preparation', ['u1', true])
})

test('equal questions of one moment are asked once, but never across a change', async () => {
  const { wire, bridge } = openBridge()
  wire.request.mockImplementation(async () => wire.request.mock.calls.length)
  const ask = () =>
    Promise.all([bridge.agents(), bridge.threadMessages('t1'), bridge.agents(), bridge.threadMessages('t2')])
  expect(await ask()).toEqual([1, 2, 1, 3])
  expect((await ask())[0]).toBe(4)
  const [before, , after] = await Promise.all([bridge.agents(), bridge.setAgentAuto('sorter', false), bridge.agents()])
  expect(after).not.toBe(before)
  const changes = await Promise.all([bridge.addRule('Be brief'), bridge.addRule('Be brief')])
  expect(changes[0]).not.toBe(changes[1])
})

import { expect, test } from 'vitest'
import { type MenuPlace, stepFor } from './menu-place.ts'

const command = { kind: 'command', id: 0, label: '', keys: '' } as const
const groups = [
  { label: '&File', items: [command, { kind: 'separator' }, command] },
  { label: '&Message', items: [command] },
  { label: 'E&xtra', items: [command, command] },
] as const
const at = (group: number, item: number | null): MenuPlace => ({ group, item })

test.each([
  ['ArrowRight', at(2, null), at(0, null)],
  ['ArrowLeft', at(0, 2), at(2, 0)],
  ['ArrowDown', at(0, null), at(0, 0)],
  ['ArrowDown', at(0, 0), at(0, 2)],
  ['ArrowDown', at(0, 2), at(0, 0)],
  ['ArrowUp', at(0, null), at(0, 2)],
  ['ArrowUp', at(0, 2), at(0, 0)],
  ['Enter', at(1, null), at(1, 0)],
  ['Enter', at(1, 0), 'choose'],
  ['x', at(0, null), at(2, 0)],
  ['x', at(0, 0), at(0, 0)],
  ['q', at(0, null), at(0, null)],
  ['Escape', at(0, 2), at(0, null)],
  ['Escape', at(0, null), 'close'],
  ['Alt', at(0, 2), 'close'],
] as const)('%s at %o leads to %o', (key, place, step) => {
  expect(stepFor(key, place, groups)).toEqual(step)
})

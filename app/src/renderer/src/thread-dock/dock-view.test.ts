import { expect, test } from 'vitest'
import { type DockView, dockLayout, foldAfterSend, REVIEW_ALL } from './dock-view.ts'

/** "b* (a) c": b open with the caret, a folded, c open. */
function shown(ids: string, view: DockView): string {
  const drafts = [...ids].map((id) => ({ id }))
  const draw = ({ draft, folded, autoFocus }: ReturnType<typeof dockLayout<{ id: string }>>[number]) =>
    folded ? `(${draft.id})` : `${draft.id}${autoFocus ? '*' : ''}`
  return dockLayout(drafts, view).map(draw).join(' ')
}

const view = (more: Partial<DockView>): DockView => ({ ...REVIEW_ALL, ...more })
const [b, c] = [new Set('b'), new Set('c')]

test.each<[string, string, Partial<DockView>, string]>([
  ['all are reviewed', 'abc', {}, 'a b c'],
  ['one was asked for', 'abc', { focusId: 'b' }, 'b* (a) (c)'],
  ['another was opened by its row', 'abc', { focusId: 'b', revealed: c }, 'b* (a) c*'],
  ['the one asked for is not listed yet', 'ab', { focusId: 'new' }, '(a) (b)'],
  ['one is minimized', 'abc', { minimized: b }, 'a (b) c'],
  ['the one asked for is minimized', 'abc', { focusId: 'b', minimized: b }, '(b) (a) (c)'],
])('the dock when %s', (_, ids, more, expected) => {
  expect(shown(ids, view(more))).toBe(expected)
})

test('after a send all others are rows, until the user opens one', () => {
  const reviewed = foldAfterSend(view({ minimized: c }), 'b')
  expect(shown('abc', reviewed)).toBe('(a) b (c)')
  expect(shown('ac', reviewed)).toBe('(a) (c)')

  const opened = foldAfterSend(view({ focusId: 'a', revealed: c }), 'c')
  expect(shown('abc', opened)).toBe('(a) (b) c')
  expect(shown('ab', { ...opened, revealed: b })).toBe('(a) b*')
})

/*
 * Checks two questions about an element: whether one types into it, and whether it holds back the
 * menu's commands.
 */
import { expect, test } from 'vitest'
import { isBlockingModal, isEditable } from './focus-facts.ts'

/**
 * Gives the first element of the markup as the page parsed it. Each call replaces the whole body.
 */
function element(html: string): Element | null {
  document.body.innerHTML = html
  return document.body.firstElementChild
}

// Inputs are told apart by their type; one without a type counts as text.
test.each([
  ['<input>', true],
  ['<input type="date">', true],
  ['<input type="checkbox">', false],
  ['<input type="submit">', false],
  ['<textarea></textarea>', true],
  ['<select></select>', true],
  ['<button></button>', false],
  ['<div></div>', false],
])('one types into %s: %s', (html, typed) => {
  expect(Boolean(isEditable(element(html)))).toBe(typed)
})

test('one types into a region that can be edited', () => {
  const region = Object.assign(document.createElement('p'), { isContentEditable: true }) // the simulated page has none
  expect(isEditable(region)).toBe(true)
  expect(isEditable(null)).toBe(false)
})

// Only aria-modal="true" blocks; the dialog role alone does not. The thread window's mark lifts
// the block.
test.each([
  ['<div class="thread-modal-panel" role="dialog" aria-modal="true"></div>', true],
  ['<div class="thread-modal-panel" role="dialog" aria-modal="true" data-thread-modal="true"></div>', false],
  ['<div role="dialog" aria-modal="false"></div>', false],
  ['<div role="dialog"></div>', false],
])('commands wait for %s: %s', (html, waits) => {
  expect(isBlockingModal(element(html))).toBe(waits)
})

/*
 * Checks the three key texts on four platform names; an empty name gets the Ctrl forms, as does
 * any that isn't Apple's.
 */
import { expect, test } from 'vitest'
import { commandShortcutLabel, shortcutAria, shortcutLabel } from './shortcuts.ts'

test.each([
  ['MacIntel', ['⌘N', 'Meta+N', '⌘K']],
  ['iPad', ['⌘N', 'Meta+N', '⌘K']],
  ['Linux x86_64', ['Ctrl N', 'Control+N', 'Ctrl K']],
  ['', ['Ctrl N', 'Control+N', 'Ctrl K']],
])('keys on %j', (platform, texts) => {
  expect([shortcutLabel('N', platform), shortcutAria('N', platform), commandShortcutLabel(platform)]).toEqual(texts)
})

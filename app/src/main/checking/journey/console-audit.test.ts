import type { ConsoleLine } from '@tolvane/desktop/desktop.ts'
import { expect, test } from 'vitest'
import { watchStatefulSmokeConsole } from './console-audit.ts'

function watch() {
  let write: (line: ConsoleLine) => void = () => {}
  const onConsole = (listener: typeof write) => {
    write = listener
  }
  return { audit: watchStatefulSmokeConsole({ page: { onConsole } }), write }
}

test('warnings and errors fail the phase, with where they come from', () => {
  const { audit, write } = watch()
  write({ level: 'info', text: 'ready' })
  write({ level: 'warning', text: 'no key', source: 'page.js', line: 12 })
  write({ level: 'error', text: 'refused', source: 'page.js' })
  write({ level: 'error', text: 'thrown' })
  expect(() => audit.finish()).toThrow(
    'Stateful smoke renderer console was not clean: warning: no key (page.js:12) | error: refused (page.js:?) | error: thrown',
  )
})

test('other lines pass, and so does what is written after the end', () => {
  const { audit, write } = watch()
  write({ level: 'info', text: 'ready' })
  write({ level: 'debug', text: 'slow' })
  audit.stop()
  write({ level: 'error', text: 'the window closes' })
  expect(() => audit.finish()).not.toThrow()
})

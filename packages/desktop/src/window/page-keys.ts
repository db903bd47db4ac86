/** What a key sends besides its name: the place on the keyboard, the system's code, and the text it writes. */
interface Key {
  readonly key: string
  readonly code: string
  readonly windowsVirtualKeyCode: number
  /**
   * Left out for a key that writes nothing. `pressKey` then sends a `rawKeyDown` in place of a
   * `keyDown`.
   */
  readonly text?: string
}

const NAMED: readonly Key[] = [
  { key: 'Enter', code: 'Enter', windowsVirtualKeyCode: 13, text: '\r' },
  { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9 },
  { key: 'Escape', code: 'Escape', windowsVirtualKeyCode: 27 },
  { key: 'Backspace', code: 'Backspace', windowsVirtualKeyCode: 8 },
  { key: 'Delete', code: 'Delete', windowsVirtualKeyCode: 46 },
  { key: 'Home', code: 'Home', windowsVirtualKeyCode: 36 },
  { key: 'End', code: 'End', windowsVirtualKeyCode: 35 },
  { key: 'PageUp', code: 'PageUp', windowsVirtualKeyCode: 33 },
  { key: 'PageDown', code: 'PageDown', windowsVirtualKeyCode: 34 },
  { key: 'ArrowLeft', code: 'ArrowLeft', windowsVirtualKeyCode: 37 },
  { key: 'ArrowUp', code: 'ArrowUp', windowsVirtualKeyCode: 38 },
  { key: 'ArrowRight', code: 'ArrowRight', windowsVirtualKeyCode: 39 },
  { key: 'ArrowDown', code: 'ArrowDown', windowsVirtualKeyCode: 40 },
  { key: 'ContextMenu', code: 'ContextMenu', windowsVirtualKeyCode: 93 },
  { key: 'Alt', code: 'AltLeft', windowsVirtualKeyCode: 18 },
  { key: ' ', code: 'Space', windowsVirtualKeyCode: 32, text: ' ' },
  { key: '+', code: 'Equal', windowsVirtualKeyCode: 187, text: '+' },
  { key: '-', code: 'Minus', windowsVirtualKeyCode: 189, text: '-' },
]

/** Other names that people know the keys by. */
const ALSO: Readonly<Record<string, string>> = {
  return: 'enter',
  esc: 'escape',
  space: ' ',
  plus: '+',
  left: 'arrowleft',
  up: 'arrowup',
  right: 'arrowright',
  down: 'arrowdown',
}

/**
 * Tries the table first, then the function keys, and takes what is left as a character to be
 * typed.
 */
export function keyNamed(name: string): Key {
  const wanted = name.toLowerCase()
  // Case doesn't count on either side: "Esc" becomes "esc", then "escape" through `ALSO`, and so
  // finds `Escape`.
  const named = NAMED.find(({ key }) => key.toLowerCase() === (ALSO[wanted] ?? wanted))
  if (named) return named
  const functionKey = /^f(\d+)$/.exec(wanted)
  if (functionKey) {
    const key = wanted.toUpperCase()
    // The codes run on from F1: "f1" gives 112 and "F12" gives 123.
    return { key, code: key, windowsVirtualKeyCode: 111 + Number(functionKey[1]) }
  }
  const upper = name.toUpperCase()
  // "a" gives `KeyA` and 65, "7" gives `Digit7` and 55. A character such as "é" has no code here
  // and gets 0, but is still typed, since it goes along as `text`.
  const code = /^[A-Z]$/.test(upper) ? `Key${upper}` : /^\d$/.test(upper) ? `Digit${upper}` : ''
  // `key` and `text` keep the case of `name`, so "A" writes a capital without shift.
  return { key: name, code, windowsVirtualKeyCode: code ? upper.charCodeAt(0) : 0, text: name }
}

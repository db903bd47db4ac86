import { escapeMarkup } from '../bus/markup.ts'
import type { WindowKind } from '../desktop.ts'

/**
 * Every window begins on this empty page: loading the real one at once would fail, since nobody answers yet. The engine
 * remembers a window's size and place by it.
 */
export function startAddress({ name, title }: WindowKind): string {
  return `data:text/html,<title>${title}</title><body id=${name} bgcolor=131415>`
}

const STYLE = 'margin: 20vh 5%; text-align: center; color: #bbc1c8; font: 15px sans-serif'

/** The same page, with a text above its middle, where the system's own questions would cover it. */
export function explainingAddress(kind: WindowKind, text: string): string {
  return startAddress(kind) + encodeURIComponent(`<div role="status" style="${STYLE}">${escapeMarkup(text)}</div>`)
}

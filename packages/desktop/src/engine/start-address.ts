import type { WindowKind } from '../desktop.ts'

/**
 * Every window begins on this empty page: loading the real one at once would fail, since nobody answers yet. The engine
 * remembers a window's size and place by it.
 */
export function startAddress({ name, title }: WindowKind): string {
  return `data:text/html,<title>${title}</title><body id=${name} bgcolor=131415>`
}

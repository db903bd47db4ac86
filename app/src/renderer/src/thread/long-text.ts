import { sumOf } from './passages.ts'

/** How many letters of prose have room on a line of the reader. */
const LINE = 78

/** How many lines a text takes up. Other text may follow on the last. */
export function linesIn(text: string): number {
  const lines = text.split('\n')
  const last = lines.pop() ?? ''
  return sumOf(lines, (line) => Math.ceil(line.length / LINE) || 1) + last.length / LINE
}

/** In letters. */
const PIECE = 1000

/** A text in short pieces, which end with a line or else with a word, if there is any. */
export function piecesOf(text: string): readonly string[] {
  const pieces: string[] = []
  let rest = text
  while (rest.length > PIECE) {
    const start = rest.slice(0, PIECE).replace(/[\ud800-\udbff]$/, '') // half an emoji shows as a box
    const end = start.lastIndexOf('\n') + 1 || start.lastIndexOf(' ') + 1 || start.length
    pieces.push(rest.slice(0, end))
    rest = rest.slice(end)
  }
  return [...pieces, rest]
}

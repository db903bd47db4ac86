import { captionOn, fieldOn, LABEL_MAX } from './message-lines.ts'

/** A stretch of the body between blank lines. */
export interface Run {
  readonly kind: 'text' | 'quote' | 'rule'
  readonly text: string
}

/** A row of one mark across the line. */
const DECORATION = /^\s*([*=_~#-])\1{3,}\s*$/
/** What is left of the strokes between the links of a navigation bar. */
const SEPARATOR = /^\s*[|·•‧/\\–—-]{1,3}\s*$/

export function readRuns(body: string): Run[] {
  const runs: Run[] = []
  let lines: string[] = []
  const endRun = () => {
    const run = runOf(lines)
    if (run.text !== '') runs.push(run)
    lines = []
  }
  const bodyLines = body.split('\n')
  for (const [index, line] of bodyLines.entries()) {
    if (line.trim() === '') {
      endRun()
    } else if (DECORATION.test(line)) {
      endRun()
      runs.push({ kind: 'rule', text: '' })
    } else if (!SEPARATOR.test(line)) {
      lines.push(line)
      if (introducesQuote(line, bodyLines[index + 1])) endRun()
    }
  }
  endRun()
  return runs
}

/** Mail programs put the quote right under "… wrote:". */
function introducesQuote(line: string, next: string | undefined): boolean {
  return line.trimEnd().endsWith(':') && !isQuoted(line) && next !== undefined && isQuoted(next)
}

function isQuoted(line: string): boolean {
  return line.trimStart().startsWith('>')
}

function runOf(lines: readonly string[]): Run {
  if (!lines.every(isQuoted)) return { kind: 'text', text: joinWrappedLabels(lines).join('\n').trim() }
  const unmarked = lines.map((line) => line.trimStart().replace(/^>\s?/, ''))
  return { kind: 'quote', text: unmarked.join('\n').trim() }
}

/**
 * A table cell's label and its value, or a link's label and its address, come out of HTML on two lines. They belong on
 * one. A label over a table or a list stays alone.
 */
function joinWrappedLabels(lines: readonly string[]): string[] {
  // Each line in its parts: a text that grows with every line would be copied every time.
  const joined: string[][] = []
  for (const [index, line] of lines.entries()) {
    const previous = joined.at(-1)
    if (previous && (isCutLink(previous) || (isLabel(previous) && isItsValue(line, lines[index + 1])))) {
      previous.push(line.trim())
    } else {
      joined.push([line])
    }
  }
  return joined.map(([first, ...rest]) => (rest.length === 0 ? first : [first.trimEnd(), ...rest].join(' ')))
}

function isCutLink(line: readonly string[]): boolean {
  return line.at(-1)?.trimEnd().endsWith('(') === true
}

function isLabel(line: readonly string[]): boolean {
  return line.at(-1)?.trimEnd().endsWith(':') === true && line.join(' ').trimEnd().length <= LABEL_MAX
}

function isItsValue(line: string, next: string | undefined): boolean {
  return fieldOn(line) === null && (next === undefined || fieldOn(next) !== null || captionOn(next) !== null)
}

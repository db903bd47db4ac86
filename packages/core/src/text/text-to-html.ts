const NBSP = '&nbsp;'

/** The first letter decides, as in the composer. */
const RIGHT_TO_LEFT = /^\P{L}*(?=\p{L})[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u

const ESCAPES: Readonly<Record<string, string>> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}

export function escapeHtml(text: string): string {
  return text.replace(/[&<>"']/g, (character) => ESCAPES[character])
}

export function normaliseNewlines(text: string): string {
  return text.replace(/\r\n?/g, '\n')
}

/** Typed text as paragraphs that look as it was typed, without any style: mail programs strip most of those. */
export function textToHtml(text: string): string {
  return normaliseNewlines(text)
    .split(/\n[^\S\n]*\n/)
    .filter((paragraph) => paragraph.trim() !== '')
    .map((paragraph) => `<p${directionOf(paragraph)}>${linesToHtml(paragraph)}</p>`)
    .join('')
}

/** Of an element around text that runs from right to left. Else a question mark would stand at the wrong end of its sentence. */
export function directionOf(text: string): '' | ' dir="rtl"' {
  return RIGHT_TO_LEFT.test(text) ? ' dir="rtl"' : ''
}

/** A line that runs the other way than its paragraph says so itself, such as the job title below a name in Hebrew. */
function linesToHtml(paragraph: string): string {
  const direction = directionOf(paragraph)
  const lines = paragraph.replace(/^\n|\n$/g, '').split('\n')
  const html = lines.map((line) => {
    const isAgainst = directionOf(line) !== direction && /\p{L}/u.test(line)
    return isAgainst ? `<span dir="${direction ? 'ltr' : 'rtl'}">${lineToHtml(line)}</span>` : lineToHtml(line)
  })
  return html.join('<br>')
}

function lineToHtml(line: string): string {
  return keepSpaces(escapeHtml(line))
}

/** HTML joins spaces. Every second one is made unbreakable, so that all show and the line can still wrap. */
function keepSpaces(line: string): string {
  return line
    .replace(/(?<![ \t])[ \t]+$/, '')
    .replaceAll('\t', NBSP.repeat(4))
    .replace(/^ +| {2,}/g, (run) => Array.from(run, (_, index) => (index % 2 === 0 ? NBSP : ' ')).join(''))
}

import { expect, test } from 'vitest'
import { htmlToText } from './html-text.ts'
import { END_IS_MISSING } from './long-mail.ts'
import { richMessageBody } from './rich-message.ts'

const MEGABYTE = 1024 * 1024

/** The paragraphs that both forms of the mail have. */
function paragraphs(html: string): string[] {
  const text = htmlToText(html).split('\n\n')
  const spans = richMessageBody(html)?.blocks.flatMap((block) => (block.kind === 'paragraph' ? block.spans : []))
  expect(spans?.map((span) => (span.kind === 'image' ? span.alt : span.text))).toEqual(text)
  return text
}

test('two megabytes of a mail are read, and it says that its end is missing', () => {
  const line = `<p>${'x'.repeat(1017)}</p>`
  const read = paragraphs(`<p>Beginning</p>${line.repeat(10_000)}<p>End</p>`)
  expect([read[0], read.at(-1), read.length]).toEqual(['Beginning', END_IS_MISSING, (2 * MEGABYTE) / line.length + 2])
})

test('so are 135,000 elements, and a stock list of 26,000 rows has fewer', () => {
  const read = paragraphs('<p>x'.repeat(160_000))
  expect([read.at(-2), read.at(-1), read.length]).toEqual(['x', END_IS_MISSING, 135_001])
  expect(paragraphs(`<div>${'x</p>'.repeat(160_000)}`).length).toBe(135_001)
  expect(htmlToText(`<div>${'x</br>'.repeat(160_000)}`).split('x\n').length).toBe(135_001)
  const rows = Array.from(
    { length: 26_000 },
    (_, row) => `<tr><td>${row}</td><td>Kettle</td><td>39.90</td><td>12</td></tr>`,
  )
  const list = htmlToText(`<table>${rows.join('')}</table>`).split('\n\n')
  expect([list.length, list.at(-1)]).toEqual([26_000, '25999\nKettle\n39.90\n12'])
})

test.each(['<', '</'])('a tag that is cut behind %s leaves no trace', (start) => {
  const words = 'x'.repeat(2 * MEGABYTE - start.length)
  expect(paragraphs(`${words}${start}p>End`)).toEqual([words, END_IS_MISSING])
})

test.each(['<style>', '<!--', '<p title="', '<svg>'])(
  'nothing comes to light when a mail is cut behind %s',
  (opening) => {
    const html = `<p>Beginning</p>${opening}${'color: red; '.repeat(MEGABYTE)}`
    expect(paragraphs(html)).toEqual(['Beginning', END_IS_MISSING])
  },
)

test('pictures written into the markup don’t count', () => {
  const picture = `data:image/png;base64,${'QUJD\n'.repeat(MEGABYTE)}`
  const html = `<p>Beginning</p><img src="${picture}"><div style="background: url('${picture}')"></div><p>End</p>`
  expect(paragraphs(html)).toEqual(['Beginning', 'End'])
})

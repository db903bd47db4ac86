import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { contentIdsIn } from './content-ids.ts'
import { bodyStartTagEnd } from './html-body.ts'
import { htmlToText, readHtml } from './html-text.ts'
import { buildOutgoingBody } from './outgoing-html.ts'
import { richMessageBody } from './rich-message.ts'
import { richMessageBodyFromJson } from './rich-message-stored.ts'

const LENGTH = 400_000
const many = (piece: string) => piece.repeat(LENGTH / piece.length)
const numbered = (piece: (index: number) => string) => Array.from({ length: LENGTH / 20 }, (_, i) => piece(i)).join('')

/** Each took, or would take, minutes with patterns that search again from every opening, or with plain recursion. */
const HOSTILE: Record<string, string> = {
  'tags never ended': many('<p '),
  'list tags never ended': many('<ol '),
  'list tags ended once': `${many('<ol ')}>x`,
  'tags ended once': `${many('<a <b ')}>x</a>`,
  'comments never ended': many('<!--'),
  'links never closed': many('<a>'),
  'scripts never closed': many('<script <style>'),
  'closing tags never ended': many('</a '),
  'hidden styles never closed': many('<p style="display:none'),
  'one style with many declarations': `<p style="${many('display:none ')}><p>x`,
  'lists that name their style over and over': `<ol style="${many('list-style:')}"><li>x</ol>`,
  'words that are struck out over and over': `<span style="${many('text-decoration:')}">x</span>`,
  'elements inside one another': many('<div>x'),
  'quotes inside one another': many('<blockquote>x'),
  'tables inside one another': many('<table><tr><td>x'),
  'cells that span all others': `<table>${many('<tr><td rowspan=999>x<td colspan=999>x')}`,
  'headings inside tables inside one another': many('<table><tr><td><h1>x</h1>'),
  'styles that put spans on lines of their own': many('<span style="display:block">x'),
  'pictures never ended': `${many('<img src="data:image/png,')}${' '.repeat(2 ** 21)}`,
  'lists beside empty ones': `${'<ul>'.repeat(400)}${many('<ul></ul>')}`,
  'items of a list with many attributes': `<ul><li>x<ol ${numbered((index) => `a${index} `)}>${many('<li>x')}`,
  'words struck out inside one another': many('<s>x<s> '),
  'raised words inside one another': many('<sup>2'),
  'empty tables that are signatures': `${'<table><tbody class=signature><tr class=signature><td class=signature>'.repeat(400)}${many('<b> </b>')}`,
  'marks that open again in every paragraph': numbered((index) => `<p><b id=${index}>x`),
  'a long address that opens again in every paragraph': `<p><a href="https://x.example/${'y'.repeat(LENGTH / 2)}">${'x<p>'.repeat(LENGTH / 8)}`,
  'a long address that each word is kept with': `<a href="https://x.example/${'y'.repeat(LENGTH / 2)}">${'<b>x</b>x'.repeat(LENGTH / 16)}`,
  'a long address around every picture': `<a href="https://x.example/${'y'.repeat(LENGTH / 2)}">${'<img src=cid:x>'.repeat(LENGTH / 30)}`,
  'linked pictures inside one another': many('<a href=https://a.example><table><tr><td><img>'),
  'linked pictures side by side': `x${numbered((index) => `<a href=https://a.example/${index}><img></a>`)}`,
  'lines with room around them': `${many('<div style="margin:0 0 0">x')}<div style="${many('margin:0;')}">x`,
  'signs within attributes': `${many('<a b=">" ')}>x`,
  'cells never closed': many('<td> '),
  'many attributes': `<p ${numbered((index) => `a${index} `)}>x`,
  spaces: `x${many(' ')}x`,
  'line breaks': `x${many('<br>')}x`,
  'line feeds': `x${many('\n')}x`,
  'preformatted spaces with marks': `<pre>x${many('<b> </b> ')}x`,
  'preformatted spaces': `<pre>x${many('  \n ')}x`,
  '"<"': many('<'),
  '"&"': many('&'),
}

test.each(Object.entries(HOSTILE))('no mail holds the process up: %s', (_name, html) => {
  const passes = () => {
    const text = htmlToText(html)
    const rich = richMessageBody(html)
    bodyStartTagEnd(html)
    const stored = richMessageBodyFromJson(JSON.stringify(rich ?? null))
    buildOutgoingBody({
      bodyText: html,
      signature: text,
      mode: 'reply',
      quote: { fromName: html, fromAddress: null, sentAt: '', subject: null, to: [], rich: stored, text: null },
    })
    expect(stored).toEqual(rich ?? null)
  }
  expect(threadMs(passes)).toBeLessThan(5000)
})

const MEGABYTE = 1024 * 1024

test.each([
  ['paragraphs', '<p>x', 2],
  ['lines', 'x<br>', 2],
  ['lists inside one another', '<ol><li>', 2],
  ['preformatted lines', '<pre>\n\nx', 2],
  ['names of pictures', 'cid:1 ', 25],
])('nor does the longest mail: %s', (_name, piece, megabytes) => {
  const html = piece.repeat((megabytes * MEGABYTE) / piece.length)
  const read = () => {
    contentIdsIn(html)
    expect(JSON.stringify(readHtml(html)).length).toBeLessThan(20 * MEGABYTE)
  }
  expect(threadMs(read)).toBeLessThan(5000)
})

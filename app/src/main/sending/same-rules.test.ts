import { invalidAddresses } from '@tolvane/core/repos/compose/compose-addresses.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { SIGNATURE_MAX_CHARS as STORED_SIGNATURE_MAX_CHARS } from '@tolvane/core/repos/settings/signature.ts'
import { buildOutgoingBody } from '@tolvane/core/text/outgoing-html.ts'
import { emptyMailbox } from '@tolvane/testkit/mail/received-mail.ts'
import { expect, test } from 'vitest'
import { invalidEntries, parseAddressList } from '#shared/compose/address-list.ts'
import {
  cleanSignature,
  PREVIEW_MESSAGE,
  SIGNATURE_MAX_CHARS,
  signaturePreviewBlocks,
  signaturePreviewParagraphs,
} from '#shared/compose/signature.ts'

// Screens can't import the store or the sender, so some rules stand twice. Here the two must agree.

test.each([
  ['ana@example.com', 0],
  ['ana+offers@mail.example.com', 0],
  ['žana@bücher.example', 0],
  ['ana@xn--bcher-kva.example', 0],
  ['ana@example..com', 0],
  ['ana@example.com.', 0],
  ['<ana@example.com>', 0],
  ['ana\u200b@exam\u200cple\u2060.com', 0],
  ['ana@example.com, ben@example.com; cem@example.com', 0],
  ['ana@example', 1],
  ['ana@example.', 1],
  ['mailto:ana@example.com', 1],
  ['"ana"@example.com', 1],
  ['ana(home)@example.com', 1],
  ['ana@example.com(home)', 1],
  ['ana@@example.com', 1],
  ['ana keller@example.com', 1],
  ['<ana@example.com', 1],
  ['ana@example.com>', 1],
  ['Ana <>', 1],
  ['Ana <ana@example.com> ben@example.com', 1],
  ['ana@, Ben, cem@example.com', 2],
])('the composer marks in %j what Send refuses', (field, count) => {
  expect(invalidEntries(field)).toHaveLength(count)
  expect(invalidAddresses(parseAddressList(field))).toHaveLength(count)
})

test.each([
  'Ana Keller',
  'Ana Keller\nKestrel Ltd\n+49 30 1234',
  '    Ana\n  Kestrel',
  '\tAna\n\t\tKestrel',
  'Ana   Keller \t Kestrel',
  'Ana  \n  Keller',
  'Ana\n\nKestrel',
  'Ana\n\n\n\n\nKestrel',
  'Ana\n  \t \n \nKestrel',
  'Ana\n \n  Kestrel\n  Ltd',
  '\n\n  Ana \t\n\n ',
  '   \nAna',
  'Ana\r\nKestrel\r\n\r\nLtd',
  'Ana\rKestrel',
  '<b>Ana</b> & "Ben" \'Cem\'',
  '&lt;b&gt; &amp;nbsp; &#39;',
  'Ana\u00a0\u00a0Keller',
  '\u00a0\nAna',
  '-- \nAna',
  '',
  ' \n\t',
  `${'x'.repeat(SIGNATURE_MAX_CHARS - 1)}😀`,
  `${'x'.repeat(SIGNATURE_MAX_CHARS - 9)}\n\nKestrel Ltd`,
])('the signature %j is shown as it is stored and sent', (typed) => {
  const stored = new SettingsRepo(emptyMailbox()).setSignature('account-1', typed)
  const sent = (bodyText: string) =>
    shownParagraphs(buildOutgoingBody({ bodyText, signature: stored, mode: 'new' }).ownHtml)
  expect(cleanSignature(typed)).toBe(stored)
  expect(signaturePreviewParagraphs(typed)).toEqual(sent(''))
  expect(signaturePreviewBlocks(typed)).toEqual(sent(PREVIEW_MESSAGE))
})

test('both cut a signature at the same length', () => {
  expect(SIGNATURE_MAX_CHARS).toBe(STORED_SIGNATURE_MAX_CHARS)
})

/** The paragraphs and lines that a mail program shows. */
function shownParagraphs(html: string): string[][] {
  return Array.from(html.matchAll(/<p>(.*?)<\/p>/gs), ([, paragraph]) => {
    const lines = paragraph.split('<br>')
    if (lines.length > 1 && lines.at(-1) === '') lines.pop() // the last line break only ends its line
    return lines.map(shownLine)
  })
}

function shownLine(html: string): string {
  return html
    .replace(/[\t\n\f\r ]+/g, ' ')
    .replace(/^ | $/g, '')
    .replaceAll('&nbsp;', ' ')
    .replaceAll('&lt;', '<')
    .replaceAll('&gt;', '>')
    .replaceAll('&quot;', '"')
    .replaceAll('&#39;', "'")
    .replaceAll('&amp;', '&')
}

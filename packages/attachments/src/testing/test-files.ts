import { readFileSync } from 'node:fs'
import path from 'node:path'
import { zipSync } from 'fflate'

/** Made-up files for the tests. */

export function zipOf(members: Record<string, string | Uint8Array>): Buffer {
  const files = Object.entries(members).map(([name, content]) => [name, new Uint8Array(Buffer.from(content))])
  return Buffer.from(zipSync(Object.fromEntries(files)))
}

/** One that a spreadsheet library has written. */
export function workbookFile(name: 'plan.xlsx' | 'large.xlsx'): Buffer {
  return readFileSync(path.join(import.meta.dirname, name))
}

/** Word documents and presentations give their text in elements like `<w:t>`. */
export function paragraphs(prefix: 'w' | 'a', ...texts: string[]): string {
  return texts
    .map((text) => `<${prefix}:p><${prefix}:r><${prefix}:t>${text}</${prefix}:t></${prefix}:r></${prefix}:p>`)
    .join('')
}

/** One page for each text. */
export function pdfOf(texts: readonly string[], trailer = ''): Buffer {
  return pdfOfContents(
    texts.map((text) => Buffer.from(`BT /F 12 Tf 50 700 Td (${text}) Tj ET`)),
    trailer,
  )
}

/** One page for each content stream. There is no table of objects: readers find them all the same. */
export function pdfOfContents(contents: readonly Uint8Array[], trailer = '', filter = ''): Buffer {
  const pageNumbers = contents.map((_, index) => 10 + index * 2)
  const pages = contents.map((content, index) => [
    `${pageNumbers[index]} 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents ${pageNumbers[index] + 1} 0 R`,
    '/Resources<</Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>>>>>endobj\n',
    `${pageNumbers[index] + 1} 0 obj<</Length ${content.length}${filter}>>stream\n`,
    content,
    '\nendstream endobj\n',
  ])
  const parts = [
    '%PDF-1.4\n1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n',
    `2 0 obj<</Type/Pages/Count ${contents.length}/Kids[${pageNumbers.map((number) => `${number} 0 R`).join(' ')}]>>endobj\n`,
    ...pages.flat(),
    `trailer<</Root 1 0 R${trailer}>>\n%%EOF`,
  ]
  return Buffer.concat(parts.map((part) => Buffer.from(part)))
}

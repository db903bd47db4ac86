/*
 * Reads a PDF with pdfjs-dist, page by page, until the text is long enough or 40 pages are done.
 * `pdfText` opens the document and releases it, `pagesText` gathers the blocks and `pageText`
 * makes one line of a page.
 */
import { createRequire } from 'node:module'
import path from 'node:path'
import type { PDFDocumentProxy } from 'pdfjs-dist'
import { clipped, isFull, joined } from './layout.ts'

const MAX_PDF_PAGES = 40

export async function pdfText(bytes: Uint8Array): Promise<string> {
  // Loaded on the first call, so that importing this module doesn't load the library.
  const { getDocument, VerbosityLevel } = await import('pdfjs-dist/legacy/build/pdf.mjs')
  const library = path.dirname(createRequire(import.meta.url).resolve('pdfjs-dist/package.json'))
  const loading = getDocument({
    data: new Uint8Array(bytes), // the reader takes the array away from its owner
    useSystemFonts: true,
    cMapUrl: `${path.join(library, 'cmaps')}/`, // without these, much Chinese, Japanese and Korean text is lost
    verbosity: VerbosityLevel.ERRORS,
  })
  try {
    return await pagesText(await loading.promise)
  } finally {
    // Runs after a failure too, when the document could not even be opened.
    await loading.destroy()
  }
}

async function pagesText(document: PDFDocumentProxy): Promise<string> {
  const blocks: string[] = []
  for (let number = 1; number <= Math.min(document.numPages, MAX_PDF_PAGES) && !isFull(blocks); number++) {
    blocks.push(`Page ${number}:\n${(await pageText(document, number)) || '(no extractable text)'}`)
  }
  // If the text is full already, `clipped` cuts this line off and leaves its own note.
  if (document.numPages > MAX_PDF_PAGES) blocks.push('[Pages after 40 omitted.]')
  return clipped(joined(blocks))
}

async function pageText(document: PDFDocumentProxy, number: number): Promise<string> {
  const page = await document.getPage(number)
  const { items } = await page.getTextContent()
  // Items without `str` mark structure and hold no text.
  const texts = items.map((item) => ('str' in item ? item.str : ''))
  return texts
    .filter((text) => text !== '')
    .join(' ')
    .replace(/\s+/g, ' ')
    .trim()
}

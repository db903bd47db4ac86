import { extensionOf, isPlainText, NO_READER } from './file-types.ts'
import { docxText, pptxText } from './office-text.ts'
import { pdfText } from './pdf-text.ts'
import { plainFileText } from './plain-text.ts'
import { workbookText } from './workbook-text.ts'
import { zipText } from './zip-text.ts'

/** The text of one file. Its name alone chooses the reader; `depth` counts the archives around it. */
export async function fileText(filename: string, bytes: Uint8Array, depth: number): Promise<string> {
  if (isPlainText(filename)) return plainFileText(filename, bytes)
  switch (extensionOf(filename)) {
    case '.xlsx':
      return workbookText(bytes)
    case '.pdf':
      return pdfText(bytes)
    case '.docx':
      return docxText(bytes)
    case '.pptx':
      return pptxText(bytes)
    case '.zip':
      return zipText(bytes, depth)
    default:
      return NO_READER
  }
}

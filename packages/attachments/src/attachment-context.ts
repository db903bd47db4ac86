import type { AttachmentInput } from '@tolvane/core/attachment-input.ts'
import { isUnanswered } from '@tolvane/core/file-requests.ts'
import { safeFailure } from './failure-words.ts'
import { extensionOf, whyListedOnly } from './file-types.ts'
import { byteSize, clipped, joined, MAX_FILE_BYTES, oneLine } from './layout.ts'
import { FileReaderProcess } from './reader-process.ts'

const MAX_ATTACHMENTS = 10
const MAX_CONTEXT_CHARS = 20_000

const TOO_LARGE = '[Not extracted: file is larger than 12 MB.]'

const reader = new FileReaderProcess()

/**
 * One text for all the files of a message: each is named, and those that can be read safely are read. The same files
 * must always give the same text, because a changed one puts the conversation up for review again.
 */
export async function attachmentContext(attachments: readonly AttachmentInput[]): Promise<string | null> {
  if (attachments.length === 0) return null
  const sections: string[] = []
  for (const attachment of attachments.slice(0, MAX_ATTACHMENTS)) {
    const filename = oneLine(attachment.filename) || 'attachment'
    sections.push(`${heading(filename, attachment)}\n${await contentOf(filename, attachment)}`)
  }
  if (attachments.length > MAX_ATTACHMENTS) sections.push('[Only the first 10 attachments are listed.]')
  // Half a character, as a file can name one, comes back from the store as another: that would look like a change.
  return clipped(joined(sections), MAX_CONTEXT_CHARS).toWellFormed()
}

function heading(filename: string, { mimeType, size }: AttachmentInput): string {
  const type = mimeType || extensionOf(filename).slice(1) || 'unknown type'
  return `Attachment: ${filename} (${type}${size ? `, ${byteSize(size)}` : ''})`
}

async function contentOf(filename: string, { size = 0, load }: AttachmentInput): Promise<string> {
  const listedOnly = whyListedOnly(filename)
  if (listedOnly) return listedOnly
  if (size > MAX_FILE_BYTES) return TOO_LARGE
  try {
    const bytes = await load()
    if (!bytes) return '[Not extracted: attachment data was unavailable.]'
    return bytes.length > MAX_FILE_BYTES ? TOO_LARGE : await reader.read(filename, bytes)
  } catch (error) {
    if (isUnanswered(error)) throw error // that says nothing of the file
    return `[Not extracted: ${safeFailure(error)}]`
  }
}

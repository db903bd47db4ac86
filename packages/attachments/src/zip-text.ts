/*
 * Turns an archive into one text, with a section for each file that holds its path, its size and
 * either its text or the reason why there is none. zipText picks the members from the directory,
 * and memberText unpacks one at a time and hands it to fileText with the depth raised by one,
 * which is what bounds archives within archives. A member that fails gets a note in its own
 * section and the rest go on, while a directory that inspectZip refuses fails the whole call.
 */
import { safeFailure } from './failure-words.ts'
import { fileText } from './file-text.ts'
import { whyListedOnly } from './file-types.ts'
import { byteSize, clipped, isFull, joined, MAX_FILE_BYTES, oneLine } from './layout.ts'
import { inspectZip, type ZipDirectoryEntry } from './zip-directory.ts'
import { memberContent } from './zip-members.ts'

const MAX_ZIP_DEPTH = 2
const MAX_ARCHIVE_FILES = 25

/** The text of each file in an archive. The archive that was attached has depth 0, one inside it depth 1. */
export async function zipText(bytes: Uint8Array, depth: number): Promise<string> {
  const entries = inspectZip(bytes)
  if (entries.some((entry) => entry.encrypted)) return '[Archive is encrypted; contents not extracted.]'
  // Depths 0 and 1 are unpacked; an archive at depth 2 gets this note instead.
  if (depth >= MAX_ZIP_DEPTH) return '[Archive depth limit reached; contents not extracted.]'
  // A name that ends in a slash is a folder. Folders are dropped before the limit applies, so they
  // use up none of the 25 places.
  const files = entries.filter((entry) => !entry.name.endsWith('/'))
  const sections: string[] = []
  for (const entry of files.slice(0, MAX_ARCHIVE_FILES)) {
    const path = displayPath(entry.name)
    const text = await memberText(bytes, entry, path, depth)
    sections.push(`File: ${path} (${byteSize(entry.uncompressed)})\n${text}`)
    // Tested after each section, so that no further member is unpacked once the text is full.
    if (isFull(sections)) break
  }
  if (files.length > MAX_ARCHIVE_FILES) sections.push('[Only the first 25 archive entries are listed.]')
  return clipped(joined(sections)) || '(empty archive)'
}

/** Members are never written anywhere. This only keeps a name from looking like a path out of the archive. */
function displayPath(name: string): string {
  // Backslashes are turned first, so that the pattern also meets Windows paths: "\docs\..\a.txt"
  // becomes "/docs/../a.txt" and then "docs/a.txt".
  return oneLine(name.replaceAll('\\', '/').replace(/^\/+|\.\.\//g, '')) || 'archive member'
}

async function memberText(archive: Uint8Array, entry: ZipDirectoryEntry, path: string, depth: number): Promise<string> {
  const listedOnly = whyListedOnly(path)
  if (listedOnly) return listedOnly
  // Judged by the declared size, before any unpacking. That is enough, since memberContent fails
  // on a member that does not have exactly this size.
  if (entry.uncompressed > MAX_FILE_BYTES) return '[Not extracted: expanded file is larger than 12 MB.]'
  try {
    const content = memberContent(archive, entry)
    // The await keeps a rejection of fileText inside this try; without it, one unreadable member
    // would fail the whole archive. An empty member is an empty Buffer, which is truthy, so only
    // null gives the note.
    return content ? await fileText(path, content, depth + 1) : '[Not extracted: archive member was unavailable.]'
  } catch (error) {
    return `[Not extracted: ${safeFailure(error)}]`
  }
}

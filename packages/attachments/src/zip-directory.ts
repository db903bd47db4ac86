/**
 * Reads the directory at the end of a ZIP archive and describes its members without unpacking one.
 * inspectZip has directoryOf find the directory through the end record, then calls entryAt once
 * for each declared entry, where each call also tells where the next entry starts. The sizes that
 * the entries declare are added up on the way, so a huge archive is refused before any unpacking.
 * What does not fit the format or the limits throws, so a caller gets the whole list or nothing.
 */
const MAX_ZIP_ENTRIES = 5000
const MAX_UNCOMPRESSED_BYTES = 64 * 1024 * 1024

const END_RECORD = Buffer.from('PK\x05\x06', 'latin1')
const END_RECORD_BYTES = 22
/**
 * The comment length in the end record is a 16-bit number, so the record begins at most 22 +
 * 65,535 bytes before the end of the file, and the search need not go further back.
 */
const MAX_COMMENT_BYTES = 0xffff
const ENTRY_SIGNATURE = 0x02014b50
const ENTRY_BYTES = 46

/** Stands where the number itself is written elsewhere, in the ZIP64 form. */
const ELSEWHERE = 0xffffffff

/** What an archive's directory says of one member. The sender wrote it, so none of it need be true. */
export interface ZipDirectoryEntry {
  readonly name: string
  readonly compressed: number
  readonly uncompressed: number
  readonly encrypted: boolean
  readonly method: number
  readonly checksum: number
  /** Where the member's own header begins. */
  readonly offset: number
}

/** Reads the directory alone, and refuses an archive that would unpack to too much. */
export function inspectZip(bytes: Uint8Array): ZipDirectoryEntry[] {
  const archive = asBuffer(bytes)
  const { count, start, end } = directoryOf(archive)
  const entries: ZipDirectoryEntry[] = []
  let position = start
  let expanded = 0
  while (entries.length < count) {
    const { entry, next } = entryAt(archive, position, end)
    expanded += entry.uncompressed
    // Checked after each entry, so the loop ends early: two members that declare 40 MB each fail
    // at the second, with 80 MB.
    if (expanded > MAX_UNCOMPRESSED_BYTES) throw new Error('archive expands beyond 64 MB')
    entries.push(entry)
    position = next
  }
  // entryAt checks that the name fits, but not the extra field and comment behind it. An overshoot
  // in the middle fails at the next entry; this catches one in the last.
  if (position > end) throw new Error('truncated ZIP directory')
  return entries
}

export function asBuffer(bytes: Uint8Array): Buffer {
  // A view of the same memory, not a copy. The offset and length matter because a Uint8Array can
  // be a window into a larger buffer, whose other bytes must stay out.
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
}

function directoryOf(archive: Buffer): { count: number; start: number; end: number } {
  const searched = Math.max(0, archive.length - END_RECORD_BYTES - MAX_COMMENT_BYTES)
  const record = archive.subarray(searched).lastIndexOf(END_RECORD) + searched
  // Without a match lastIndexOf gives -1, so record is searched - 1 and falls below searched. The
  // second test makes sure that the fixed 22 bytes are there before the fields are read.
  if (record < searched || archive.length - record < END_RECORD_BYTES) throw new Error('invalid ZIP archive')
  const count = archive.readUInt16LE(record + 10)
  const size = archive.readUInt32LE(record + 12)
  const start = archive.readUInt32LE(record + 16)
  // In ZIP64 the count can also read 65,535, which the limit of 5,000 refuses without a test of
  // its own.
  if (count > MAX_ZIP_ENTRIES || size === ELSEWHERE || start === ELSEWHERE) {
    throw new Error('ZIP64 or oversized archive')
  }
  // The directory lies before its end record. This also keeps end within the archive, on which the
  // reads in entryAt rely.
  if (start + size > record) throw new Error('invalid ZIP directory')
  return { count, start, end: start + size }
}

function entryAt(archive: Buffer, start: number, end: number): { entry: ZipDirectoryEntry; next: number } {
  // The length is tested first, so that the signature and the fixed fields are read only where all
  // 46 bytes lie inside the directory.
  if (end - start < ENTRY_BYTES || archive.readUInt32LE(start) !== ENTRY_SIGNATURE) throw new Error('invalid ZIP entry')
  // Bit 0 tells that the member is encrypted, bit 11 (0x0800) that its name is UTF-8. Without bit
  // 11 the name is read as latin1, which has a character for every byte.
  const flags = archive.readUInt16LE(start + 8)
  const compressed = archive.readUInt32LE(start + 20)
  const uncompressed = archive.readUInt32LE(start + 24)
  if (compressed === ELSEWHERE || uncompressed === ELSEWHERE) throw new Error('ZIP64 archive')
  const nameStart = start + ENTRY_BYTES
  const nameEnd = nameStart + archive.readUInt16LE(start + 28)
  if (nameEnd > end) throw new Error('truncated ZIP entry')
  const entry = {
    name: archive.toString(flags & 0x0800 ? 'utf8' : 'latin1', nameStart, nameEnd),
    compressed,
    uncompressed,
    encrypted: (flags & 1) !== 0,
    method: archive.readUInt16LE(start + 10),
    checksum: archive.readUInt32LE(start + 16),
    offset: archive.readUInt32LE(start + 42),
  }
  // The extra field and the comment follow the name and are skipped. An entry at 100 with a name
  // of 5 bytes, an extra field of 4 and no comment puts the next at 100 + 46 + 5 + 4 = 155.
  return { entry, next: nameEnd + archive.readUInt16LE(start + 30) + archive.readUInt16LE(start + 32) }
}

import { crc32, inflateRawSync } from 'node:zlib'
import { asBuffer, inspectZip, type ZipDirectoryEntry } from './zip-directory.ts'

const MEMBER_SIGNATURE = 0x04034b50
const MEMBER_BYTES = 30

/**
 * Unpacks one member, up to the size that the directory declares: a few kilobytes could hold gigabytes. Null when there
 * is no member where the directory says.
 */
export function memberContent(archive: Uint8Array, entry: ZipDirectoryEntry): Buffer | null {
  if (entry.encrypted) throw new Error('encrypted archive')
  const header = asBuffer(archive).subarray(entry.offset)
  if (header.length < MEMBER_BYTES || header.readUInt32LE(0) !== MEMBER_SIGNATURE) return null
  const start = MEMBER_BYTES + header.readUInt16LE(26) + header.readUInt16LE(28)
  const content = unpacked(header.subarray(start, start + entry.compressed), entry)
  if (content.length !== entry.uncompressed || crc32(content) !== entry.checksum) throw new Error('damaged ZIP member')
  return content
}

function unpacked(packed: Buffer, { method, uncompressed }: ZipDirectoryEntry): Buffer {
  if (method === 0) return packed
  if (method === 8) return inflateRawSync(packed, { maxOutputLength: Math.max(1, uncompressed) })
  throw new Error('unknown ZIP compression')
}

/** The members of a document by name. Each is unpacked and checked, the unread ones too: one that lies fails them all. */
export function safeZip(bytes: Uint8Array): Map<string, Buffer> {
  const entries = inspectZip(bytes)
  if (entries.some((entry) => entry.encrypted)) throw new Error('encrypted archive')
  const members = new Map<string, Buffer>()
  for (const entry of entries) {
    const content = memberContent(bytes, entry)
    if (!content) throw new Error('invalid ZIP entry')
    members.set(entry.name, content)
  }
  return members
}

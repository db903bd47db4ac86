/** Control characters, and marks that let "exe.pdf" read as another ending. */
const MISLEADING = /[\p{Cc}\u202a-\u202e\u2066-\u2069]/gu

/** A stranger's name for a file, as it can be shown. */
export function plainFilename(filename: string): string {
  return filename.replace(MISLEADING, '_')
}

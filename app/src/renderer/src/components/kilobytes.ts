/** "1.5 KB", always in that unit. Only an empty file reads as nothing. */
export function kilobytes(bytes: number): string {
  const least = bytes > 0 ? 0.1 : 0
  return `${Math.max(least, bytes / 1024).toFixed(1)} KB`
}

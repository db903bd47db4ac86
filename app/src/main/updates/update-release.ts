import type { Release } from '@tolvane/desktop/desktop.ts'
import type { UpdateReleasePreview } from '#shared/views/updates.ts'

const TITLE_LENGTH = 200
const NOTES_LENGTH = 8000

/** What the publisher says of the version, if anything. Screens show it as it is, whatever markup it may hold. */
export function updateRelease({ version, name, notes }: Release): UpdateReleasePreview | undefined {
  const text = trimmed(Array.isArray(notes) ? noteOf(version, notes) : notes)
  if (text === '') return undefined
  return { title: trimmed(name).slice(0, TITLE_LENGTH), notes: text.slice(0, NOTES_LENGTH) }
}

function noteOf(version: string, notes: readonly unknown[]): unknown {
  return notes.map(Object).find((entry) => entry.version === version)?.note
}

function trimmed(text: unknown): string {
  return typeof text === 'string' ? text.trim() : ''
}

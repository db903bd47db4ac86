import { readFile, stat } from 'node:fs/promises'
import type { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'

/**
 * Attaches files of this machine. A film of many gigabytes must not be read before it is refused, nor what never ends.
 */
export async function attachLocalFiles(
  compose: ComposeRepo,
  draftId: string,
  expectedRevision: number,
  paths: readonly string[],
): Promise<ComposeDraft> {
  const sizes = await Promise.all(paths.map(fileSize))
  const totalBytes = sizes.reduce((sum, size) => sum + size, 0)
  compose.mustHaveRoom(draftId, expectedRevision, totalBytes)
  const files = await Promise.all(
    paths.map(async (path) => ({
      filename: fileName(path),
      mimeType: mimeTypeForPath(path),
      content: await readFile(path),
    })),
  )
  return compose.addAttachments(draftId, expectedRevision, files)
}

const MIME_TYPES: Readonly<Record<string, string>> = {
  pdf: 'application/pdf',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  csv: 'text/csv',
  txt: 'text/plain',
  md: 'text/plain',
  docx: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
}

export function mimeTypeForPath(path: string): string | undefined {
  const ending = path.slice(path.lastIndexOf('.') + 1).toLowerCase()
  return Object.hasOwn(MIME_TYPES, ending) ? MIME_TYPES[ending] : undefined
}

async function fileSize(path: string): Promise<number> {
  const file = await stat(path)
  if (!file.isFile()) throw new Error(`“${fileName(path)}” is not a file, so it can't be attached.`)
  return file.size
}

function fileName(path: string): string {
  return path.split(/[/\\]/).at(-1) || 'attachment'
}

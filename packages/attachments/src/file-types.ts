const TEXT_EXTENSIONS = new Set(
  '.txt .md .markdown .csv .tsv .json .jsonl .xml .html .htm .yaml .yml .log .ini .cfg'.split(' '),
)

const DOCUMENT_EXTENSIONS = new Set(['.xlsx', '.pdf', '.docx', '.pptx', '.zip'])

const BLOCKED_EXTENSIONS = new Set(
  (
    '.exe .dll .msi .com .bat .cmd .ps1 .sh .js .vbs .scr .jar .app .dmg .iso ' + '.xlsm .xltm .docm .dotm .pptm .potm'
  ).split(' '),
)

/** From the last dot on, in lower case. Empty for a name without one, and for a name like ".profile". */
export function extensionOf(filename: string): string {
  const name = filename.slice(Math.max(filename.lastIndexOf('/'), filename.lastIndexOf('\\')) + 1)
  const dot = name.lastIndexOf('.')
  return dot > 0 ? name.slice(dot).toLowerCase() : ''
}

export function isPlainText(filename: string): boolean {
  return TEXT_EXTENSIONS.has(extensionOf(filename))
}

export function hasReader(filename: string): boolean {
  return isPlainText(filename) || DOCUMENT_EXTENSIONS.has(extensionOf(filename))
}

export const NO_READER = '[Listed only: this file type has no safe text extractor.]'

/** Why a file is named but never opened, whatever it holds. Null when it can be read. */
export function whyListedOnly(filename: string): string | null {
  if (BLOCKED_EXTENSIONS.has(extensionOf(filename))) {
    return '[Listed only: executable, script, or macro-enabled file.]'
  }
  return hasReader(filename) ? null : NO_READER
}

import { readFile } from 'node:fs/promises'
import path from 'node:path'

/** Exists nowhere: every request of a page is answered from our own files. */
export const ORIGIN = 'https://tolvanemail'
export const PAGE = '/index.html'

const TYPES: Readonly<Record<string, string>> = {
  '.html': 'text/html; charset=utf-8',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.json': 'application/json',
  '.svg': 'image/svg+xml',
  '.png': 'image/png',
  '.woff2': 'font/woff2',
  '.woff': 'font/woff',
}

const POLICY = [
  'sandbox allow-scripts allow-same-origin allow-forms allow-modals allow-downloads', // and no new windows
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "font-src 'self' data:",
  "img-src 'self' data:",
  "connect-src 'self'",
  "form-action 'none'",
  "base-uri 'none'",
].join('; ')

export interface PageFile {
  readonly body: Buffer
  readonly headers: Readonly<Record<string, string>>
}

/** A file of the built screens, or null when there is none of that name in their folder. */
export async function pageFile(folder: string, pathname: string): Promise<PageFile | null> {
  const file = fileBehind(folder, pathname)
  const body = file && (await readFile(file).catch(() => null))
  if (!body) return null
  const headers = {
    'content-type': TYPES[path.extname(file)] ?? 'application/octet-stream',
    'content-security-policy': POLICY,
    'permissions-policy': 'usb=(), display-capture=()', // the only two that would still ask the user
  }
  return { body, headers }
}

function fileBehind(folder: string, pathname: string): string | null {
  try {
    const file = path.join(folder, decodeURIComponent(pathname))
    return file.startsWith(path.join(folder, path.sep)) ? file : null // an encoded "../" leads out
  } catch {
    return null // not an encoding of anything
  }
}

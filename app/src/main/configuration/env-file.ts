import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { parse } from 'dotenv'
import { writePrivateFile } from '../secrets/private-file.ts'

/** Whose folders hold the files that configure this installation. */
export type Install = Pick<Desktop, 'isPackaged' | 'path'>

const ENV_TEMPLATE = `\
# TolvaneMail configuration. Restart the app after editing this file --
# First-run setup writes the same two keys without one.
#
# Both values come from an Entra app registration in your tenant; the README
# gives the portal steps. "Allow public client flows" must be Yes, and the
# redirect URI must be http://localhost:8400.
TOLVANE_MS_CLIENT_ID=
TOLVANE_MS_TENANT_ID=

# Google, if you connect Gmail instead. Both come from a Desktop app OAuth
# client in a Google Cloud project, and the Gmail API has to be enabled on it.
TOLVANE_GOOGLE_CLIENT_ID=
TOLVANE_GOOGLE_CLIENT_SECRET=

# Optional. Every stage runs on your Claude and Codex subscriptions by default,
# so nothing here is needed unless you move a stage to the API.
# ANTHROPIC_API_KEY=

# Optional. Where the Jev classification service answers. Without it nothing is
# sent there, whatever you choose in Connections.
# TOLVANE_JEV_URL=https://...
`

/** The file that Setup writes. */
export function envPath(install: Install): string {
  return path.join(install.isPackaged ? install.path('userData') : process.cwd(), '.env')
}

/** Gives a new packaged installation a file to fill in. Its path, or null when nothing was written. */
export function ensureEnvTemplate(install: Install): string | null {
  const file = envPath(install)
  if (!install.isPackaged || existsSync(file)) return null
  try {
    writePrivateFile(file, ENV_TEMPLATE)
    return file
  } catch (error) {
    console.warn(`[config] could not create ${file}:`, error)
    return null
  }
}

/** Fills what the environment does not say yet from the first `.env` there is. */
export function loadEnv(install: Install): void {
  // An administrator can configure a machine with a file beside the installed program, which comes first.
  const folders = install.isPackaged
    ? [install.path('resources'), install.path('userData')]
    : [process.cwd(), path.join(process.cwd(), '../../..')]
  for (const file of folders.map((folder) => path.join(folder, '.env')).filter(existsSync)) {
    try {
      for (const [key, value] of Object.entries(parse(readFileSync(file)))) process.env[key] ??= value
      console.debug(`[config] loaded ${file}`)
      return
    } catch (error) {
      console.warn(`[config] could not read ${file}:`, error)
    }
  }
}

/** What the user's `.env` says now. */
export function writtenSettings(install: Install): Readonly<Record<string, string>> {
  const file = envPath(install)
  return existsSync(file) ? parse(readFileSync(file)) : {}
}

/** Whether `KEY=value` gives the value back, and nothing else: a line break would add settings of its own. */
export function fitsEnvLine(value: string): boolean {
  return !/[\s\p{Cc}]/u.test(value) && parse(`KEY=${value}`).KEY === value
}

/** Writes the values into the user's `.env` and the running process. All other lines stay as they are. */
export function saveEnv(install: Install, values: Readonly<Record<string, string>>): void {
  const file = envPath(install)
  writePrivateFile(file, withValues(existsSync(file) ? readFileSync(file, 'utf8') : ENV_TEMPLATE, values))
  Object.assign(process.env, values)
}

export function withValues(text: string, values: Readonly<Record<string, string>>): string {
  const missing = new Set(Object.keys(values))
  const lines = text.split('\n').map((line) => {
    const key = /^\s*([A-Z0-9_]+)\s*=/.exec(line)?.[1]
    if (key === undefined || !Object.hasOwn(values, key)) return line
    missing.delete(key)
    return `${key}=${values[key]}`
  })
  return [...lines, ...[...missing].map((key) => `${key}=${values[key]}`)].join('\n')
}

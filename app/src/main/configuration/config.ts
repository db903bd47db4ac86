import { envPath, fitsEnvLine, type Install, saveEnv } from './env-file.ts'

export interface GraphConfig {
  readonly clientId: string
  readonly tenantId: string
  readonly redirectPort: number
}

export interface GoogleConfig {
  readonly clientId: string
  readonly clientSecret: string
  readonly redirectPort: number
}

const GRAPH_KEYS = ['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID'] as const
const GOOGLE_KEYS = ['TOLVANE_GOOGLE_CLIENT_ID', 'TOLVANE_GOOGLE_CLIENT_SECRET'] as const
const DEFAULT_REDIRECT_PORT = 8400
const DEFAULT_GOOGLE_PORT = 8401

const GUID = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/i
const TENANT_ALIAS = ['common', 'organizations', 'consumers']
const GOOGLE_CLIENT_SUFFIX = '.apps.googleusercontent.com'

/** Null while an id is missing. Setup can save them at any time, so ask again at each use. */
export function graphConfig(): GraphConfig | null {
  const [clientId, tenantId] = GRAPH_KEYS.map(setting)
  if (!clientId || !tenantId) return null
  return { clientId, tenantId, redirectPort: port('TOLVANE_MS_REDIRECT_PORT', DEFAULT_REDIRECT_PORT) }
}

/** As `graphConfig`, for Gmail. */
export function googleConfig(): GoogleConfig | null {
  const [clientId, clientSecret] = GOOGLE_KEYS.map(setting)
  if (!clientId || !clientSecret) return null
  return { clientId, clientSecret, redirectPort: port('TOLVANE_GOOGLE_REDIRECT_PORT', DEFAULT_GOOGLE_PORT) }
}

export function missingGraphKeys(): string[] {
  return GRAPH_KEYS.filter((key) => !setting(key))
}

export function missingGoogleKeys(): string[] {
  return GOOGLE_KEYS.filter((key) => !setting(key))
}

/** From now on no mailbox is configured for this process. */
export function forgetMailboxIds(): void {
  for (const key of [...GRAPH_KEYS, ...GOOGLE_KEYS]) delete process.env[key]
}

/** A sign-in or sync was asked for before its provider's keys were there. */
export class MissingConfigError extends Error {
  override readonly name = 'MissingConfigError'
  readonly keys: readonly string[]

  constructor(keys: readonly string[], install: Install) {
    const names = keys.join(' and ')
    const file = envPath(install)
    super(
      keys.some((key) => GOOGLE_KEYS.some((known) => known === key))
        ? `Gmail is not configured (${names}). Paste the client ID and secret of your Google OAuth client into First-run setup, or set them in ${file} and restart.`
        : `Outlook is not configured (${names}). Paste the two ids from your Entra app registration into First-run setup, or set them in ${file} and restart.`,
    )
    this.keys = keys
  }
}

/** What is wrong with them, or null. */
export function validateGraphIds(clientId: string, tenantId: string): string | null {
  const client = clientId.trim()
  const tenant = tenantId.trim()
  if (!client || !tenant) return 'Both ids are required.'
  if (!GUID.test(client)) {
    return 'The Application (client) ID should be a GUID like 11111111-2222-3333-4444-555555555555. Copy it from the app registration overview — not the Object ID.'
  }
  const isDomain = tenant.includes('.') && fitsEnvLine(tenant)
  if (GUID.test(tenant) || TENANT_ALIAS.includes(tenant.toLowerCase()) || isDomain) return null
  return 'The Directory (tenant) ID should be a GUID, or your own domain like example.com.'
}

export function saveGraphIds(install: Install, clientId: string, tenantId: string): void {
  const problem = validateGraphIds(clientId, tenantId)
  if (problem) throw new Error(problem)
  saveEnv(install, { TOLVANE_MS_CLIENT_ID: clientId.trim(), TOLVANE_MS_TENANT_ID: tenantId.trim() })
}

export function saveGoogleIds(install: Install, clientId: string, clientSecret: string): void {
  const client = clientId.trim()
  const secret = clientSecret.trim()
  if (!client || !secret) throw new Error('Both the client ID and the client secret are required.')
  if (!client.endsWith(GOOGLE_CLIENT_SUFFIX) || !fitsEnvLine(client)) {
    throw new Error(
      `That does not look like a Google client ID. It ends in ${GOOGLE_CLIENT_SUFFIX} and is shown on the OAuth client you created.`,
    )
  }
  if (!fitsEnvLine(secret)) {
    throw new Error('That does not look like a Google client secret: it has no spaces, quotes or # in it.')
  }
  saveEnv(install, { TOLVANE_GOOGLE_CLIENT_ID: client, TOLVANE_GOOGLE_CLIENT_SECRET: secret })
}

function setting(key: string): string {
  return process.env[key]?.trim() ?? ''
}

function port(key: string, fallback: number): number {
  const value = Number(process.env[key] ?? fallback)
  return Number.isInteger(value) && value >= 1 && value <= 65_535 ? value : fallback
}

/*
 * Checks how settings are saved, refused and loaded, with real files in a new temporary folder for
 * each test. The settings in force are those in process.env, which all tests share, so it is
 * cleared before and after each one. Clearing it halfway and calling loadEnv stands for a restart.
 * Console output is collected in log, where the tests of loading look for what was read or passed
 * over.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import * as config from './config.ts'
import { ensureEnvTemplate, envPath, loadEnv } from './env-file.ts'
import { loadRouting } from './routing-files.ts'

const CLIENT = '11111111-2222-3333-4444-555555555555'
const TENANT = 'AAAAAAAA-2222-3333-4444-555555555555'
const GOOGLE_CLIENT = '123-abc.apps.googleusercontent.com'

let folder: string
let desktop: FakeDesktop
let log: string[]

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'config-'))
  desktop = new FakeDesktop(folder)
  desktop.isPackaged = true
  // The write helper doesn't create folders, so both must exist first.
  for (const name of ['userData', 'resources'] as const) mkdirSync(desktop.path(name))
  // Variables from the shell that runs the tests would otherwise win over the files written here.
  forgetSettings()
  log = []
  for (const kind of ['debug', 'warn'] as const) {
    // Joins the arguments into one line, as the expectations compare whole lines.
    vi.spyOn(console, kind).mockImplementation((...values) => void log.push(values.join(' ')))
  }
})

afterEach(() => {
  forgetSettings()
  vi.restoreAllMocks()
  rmSync(folder, { recursive: true })
})

const write = (name: 'userData' | 'resources', file: string, text: string) =>
  writeFileSync(path.join(desktop.path(name), file), text)

/**
 * Deletes from the real process.env and does not put the values back. Names in lower case don't
 * match the pattern and stay.
 */
function forgetSettings() {
  for (const key of Object.keys(process.env)) if (/^(TOLVANE|ANTHROPIC)_/.test(key)) delete process.env[key]
}

describe('Setup', () => {
  test('saves ids that work at once and after the next start', () => {
    expect(ensureEnvTemplate(desktop)).toBe(envPath(desktop))
    // The first call created the file and gave its path; null says that it was there already.
    expect(ensureEnvTemplate(desktop)).toBeNull()
    expect(config.missingGraphKeys()).toEqual(['TOLVANE_MS_CLIENT_ID', 'TOLVANE_MS_TENANT_ID'])

    // The blank and the tab around the id must be gone from what is saved, while the tenant keeps
    // its capital letter.
    config.saveGraphIds(desktop, ` ${CLIENT}\t`, 'Organizations')
    config.saveGoogleIds(desktop, GOOGLE_CLIENT, 'GOCSPX-a_b-c')
    const saved = [
      { clientId: CLIENT, tenantId: 'Organizations', redirectPort: 8400 },
      { clientId: GOOGLE_CLIENT, clientSecret: 'GOCSPX-a_b-c', redirectPort: 8401 },
    ]
    expect([config.graphConfig(), config.googleConfig()]).toEqual(saved)
    // Without this the second comparison would pass on the values still in the environment, and
    // prove nothing about the file.
    forgetSettings()
    loadEnv(desktop)
    expect([config.graphConfig(), config.googleConfig()]).toEqual(saved)
    // The mask drops the bits for the file type: 0o100600 becomes 0o600, which lets the owner
    // alone read and write.
    expect(statSync(envPath(desktop)).mode & 0o777).toBe(0o600)
  })

  test('keeps every line that somebody else wrote', () => {
    // Gives the same file before and after saving, with only the two id lines open. The spaced
    // tenant line is replaced as a whole, while the comments, the empty line, the key in lower
    // case and the port must stay as they were.
    const mine = (client: string, tenant: string) =>
      `# Ours\nTOLVANE_MS_CLIENT_ID=${client}\n${tenant}\n\n# For the API\nANTHROPIC_API_KEY=k\ntolvane_ms_client_id=x\nTOLVANE_MS_REDIRECT_PORT=9100`
    write('userData', '.env', mine('', ' TOLVANE_MS_TENANT_ID = old'))
    config.saveGraphIds(desktop, CLIENT, TENANT)
    expect(readFileSync(envPath(desktop), 'utf8')).toBe(mine(CLIENT, `TOLVANE_MS_TENANT_ID=${TENANT}`))

    // The last line has no line break here, so one must be added before the new keys, or the first
    // would become part of the comment.
    write('userData', '.env', '# Ours')
    config.saveGraphIds(desktop, CLIENT, TENANT)
    expect(readFileSync(envPath(desktop), 'utf8')).toBe(
      `# Ours\nTOLVANE_MS_CLIENT_ID=${CLIENT}\nTOLVANE_MS_TENANT_ID=${TENANT}`,
    )
  })

  // Each id becomes one line of the file, so a line break inside it would begin another setting,
  // and a # could begin a comment.
  test.each([
    ['', TENANT, 'Both ids are required.'],
    ['my-app', TENANT, /^The Application \(client\) ID should be a GUID like .* — not the Object ID\.$/],
    [CLIENT, 'contoso', /^The Directory \(tenant\) ID should be a GUID, or your own domain like/],
    [CLIENT, 'a.b\nTOLVANE_CODEX_PATH=/tmp/x', /^The Directory/],
    [CLIENT, 'a#b.c', /^The Directory/],
  ])('refuses the Microsoft ids %j and %j', (client, tenant, message) => {
    expect(() => config.saveGraphIds(desktop, client, tenant)).toThrow(message)
    // The refusal must come before anything is written, so not even an empty file may appear.
    expect(existsSync(envPath(desktop))).toBe(false)
  })

  // A carriage return counts as a line break here, and quotes are refused as well, since an env
  // file can give them a meaning of their own.
  test.each([
    [GOOGLE_CLIENT, ' ', 'Both the client ID and the client secret are required.'],
    ['123-abc', 'secret', /^That does not look like a Google client ID\. It ends in \.apps/],
    [`A=1\n${GOOGLE_CLIENT}`, 'secret', /^That does not look like a Google client ID\./],
    [GOOGLE_CLIENT, 'secret\rTOLVANE_CODEX_PATH=/tmp/x', /^That does not look like a Google client secret/],
    [GOOGLE_CLIENT, 'half#secret', /^That does not look like a Google client secret/],
    [GOOGLE_CLIENT, '"secret"', /^That does not look like a Google client secret/],
  ])('refuses the Google ids %j and %j', (client, secret, message) => {
    expect(() => config.saveGoogleIds(desktop, client, secret)).toThrow(message)
    expect(existsSync(envPath(desktop))).toBe(false)
  })
})

// Besides a GUID, a tenant may be a domain or one of Microsoft's general names, in capitals or
// not. Null means that there is no complaint.
test.each(['common', 'CONSUMERS', 'contoso.example', TENANT])('%s names a tenant', (tenant) => {
  expect(config.validateGraphIds(CLIENT, tenant)).toBeNull()
})

// A port must be a whole number from 1 to 65535. Anything else falls back to 8400, such as 65536,
// which is one too high.
test.each([
  ['9100', 9100],
  ['0', 8400],
  ['65536', 8400],
  ['80.5', 8400],
  ['abc', 8400],
  ['', 8400],
])('a redirect port of %j gives %d', (value, port) => {
  config.saveGraphIds(desktop, CLIENT, TENANT)
  process.env.TOLVANE_MS_REDIRECT_PORT = value
  expect(config.graphConfig()?.redirectPort).toBe(port)
})

// Each key shows one rule. The client id is in the environment and in a file, and the environment
// wins. The tenant is in both files, and the one in resources wins. The Google id is in the user's
// file alone and stays missing, which shows that this file was not read at all.
test('one file is loaded, and what the environment says already holds', () => {
  process.env.TOLVANE_MS_CLIENT_ID = 'from outside'
  write('userData', '.env', 'TOLVANE_MS_TENANT_ID=user\nTOLVANE_GOOGLE_CLIENT_ID=user')
  write('resources', '.env', 'TOLVANE_MS_CLIENT_ID=machine\nTOLVANE_MS_TENANT_ID=machine')
  loadEnv(desktop)
  expect(config.graphConfig()).toMatchObject({ clientId: 'from outside', tenantId: 'machine' })
  expect(config.missingGoogleKeys()).toContain('TOLVANE_GOOGLE_CLIENT_ID')
  expect(log).toEqual([`[config] loaded ${path.join(desktop.path('resources'), '.env')}`])
})

test('a file that cannot be read is passed over', () => {
  // A folder with the file's name exists but cannot be read as a file, so loading has to go on to
  // the user's file.
  mkdirSync(path.join(desktop.path('resources'), '.env'))
  write('userData', '.env', 'TOLVANE_MS_TENANT_ID=user')
  loadEnv(desktop)
  expect(process.env.TOLVANE_MS_TENANT_ID).toBe('user')
  expect(log[0]).toContain(`[config] could not read ${path.join(desktop.path('resources'), '.env')}:`)
})

// Follows review through the files: 'api' from the first, nothing from the broken second,
// 'claude-cli' from the third. Chat is named in the first alone and survives, sort is added by the
// third, and brief is dropped for its unknown value.
test('a later routing file wins, stage by stage, and a broken one stops nothing', () => {
  write('resources', 'routing.json', '{"review":"api","chat":"claude-cli"}')
  write('resources', 'routing.local.json', '{"review":')
  write('userData', 'routing.local.json', '{"review":"claude-cli","sort":"api","brief":"typo"}')
  expect(loadRouting(desktop)).toEqual({ review: 'claude-cli', chat: 'claude-cli', sort: 'api' })
  expect(log).toEqual([
    expect.stringMatching(/^\[config\] routing from .*routing\.json: {"review":"api","chat":"claude-cli"}$/),
    expect.stringMatching(/^\[config\] ignoring unreadable .*routing\.local\.json: SyntaxError/),
    expect.stringMatching(/^\[config\] routing from .*: {"review":"claude-cli","sort":"api"}$/),
  ])
})

test('a missing configuration names its keys and the file', () => {
  expect(new config.MissingConfigError(config.missingGraphKeys(), desktop).message).toBe(
    `Outlook is not configured (TOLVANE_MS_CLIENT_ID and TOLVANE_MS_TENANT_ID). Paste the two ids from your Entra app registration into First-run setup, or set them in ${envPath(desktop)} and restart.`,
  )
  // Entra belongs to the Outlook advice, so a missing Google key must not bring it up.
  expect(new config.MissingConfigError(['TOLVANE_GOOGLE_CLIENT_SECRET'], desktop).message).not.toContain('Entra')
})

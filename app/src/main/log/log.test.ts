import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  statSync,
  truncateSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { WAIT_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { LogFile } from './log-file.ts'

const LIMIT = 5 * 1024 * 1024

let folder: string
let file: string

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'log-'))
  file = path.join(folder, 'logs', 'tolvanemail.log')
})
afterEach(() => rmSync(folder, { recursive: true }))

const read = (name = file) => readFileSync(name, 'utf8')

/** A process of its own that logs into the folder: what it does to its console and its end is not ours to suffer. */
function runLogged(body: string): string {
  return execFileSync(process.execPath, logging(body), { encoding: 'utf8', stdio: ['ignore', 'pipe', 'ignore'] })
}

function logging(body: string): string[] {
  const script = `
    import { startLogging } from ${JSON.stringify(path.join(import.meta.dirname, 'log.ts'))}
    const desktop = { path: (name) => ${JSON.stringify(folder)} + '/' + name }
    startLogging(desktop)
    startLogging(desktop)
    ${body}`
  return ['--input-type=module', '-e', script]
}

test('the terminal gets every line as it is, the file once, dated, and without secrets', () => {
  const terminal = runLogged(`
    console.log('[sync] token=', { refresh_token: 'S3CRET' }, undefined, null, 42)
    console.debug('[store] open')
    console.warn('[sync] mail to ana@example.com')
    const circle = {}
    circle.circle = circle
    console.error(circle, new TypeError('api_key=S3CRET is wrong'))
    process.exit()
  `)
  expect(terminal).toContain(`[log] writing to ${file}\n[sync] token= { refresh_token: 'S3CRET' } undefined null 42\n`)
  expect(terminal).not.toContain('[store]')

  const lines = read().split('\n')
  expect(lines.every((line) => !line.includes('S3CRET'))).toBe(true)
  expect(lines.slice(0, 6).map((line) => line.replace(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z /, ''))).toEqual([
    `LOG [log] writing to ${file}`,
    'LOG [sync] token= {"refresh_token":"[redacted]"} undefined null 42',
    'LOG [store] open',
    'WARN [sync] mail to [email redacted]',
    'ERROR [object] TypeError: api_key=[redacted] is wrong',
    'TypeError: api_key=[redacted] is wrong',
  ])
})

test('a failure that nobody handled is logged, and the process lives on', () => {
  const terminal = runLogged(`
    Promise.reject(new Error('lost'))
    setTimeout(() => { throw new Error('thrown') }, 1)
    setTimeout(() => console.log('still here'), 20)
  `)
  expect(terminal).toContain('still here')
  expect(read()).toContain('ERROR [fatal] unhandled rejection: Error: lost\n')
  expect(read()).toContain('ERROR [fatal] uncaught exception: Error: thrown\n')
})

test('a terminal that was closed fills no log', async () => {
  const script = `process.stdin.on('end', () => console.log('still here')).resume()`
  const program = spawn(process.execPath, logging(script), { timeout: WAIT_LIMIT_MS })
  program.stdout.destroy()
  program.stderr.destroy()
  program.stdin.end()
  await once(program, 'exit')
  expect(read().match(/still here|EPIPE/g)).toEqual(['still here'])
})

test('past its limit the file moves aside, and one previous file is kept', () => {
  const log = new LogFile(file)
  const half = `${'x'.repeat(LIMIT / 2 - 1)}\n`
  for (const line of [half, half, 'second\n', half]) log.append(line)
  expect(statSync(`${file}.1`).size).toBe(LIMIT)
  log.append(half)
  expect(read()).toBe(half)
  expect(read(`${file}.1`).slice(0, 8)).toBe('second\nx')
})

test('a file found too long moves aside before the first line', () => {
  mkdirSync(path.dirname(file))
  writeFileSync(file, 'old')
  truncateSync(file, LIMIT + 1)
  new LogFile(file).append('new\n')
  expect(read()).toBe('new\n')
  expect(existsSync(`${file}.1`)).toBe(true)
})

test('without a place to write, lines are lost and nothing else', () => {
  writeFileSync(path.dirname(file), 'no folder')
  const log = new LogFile(file)
  log.append('lost\n')
  rmSync(path.dirname(file))
  log.append('kept\n')
  expect(read()).toBe('kept\n')
})

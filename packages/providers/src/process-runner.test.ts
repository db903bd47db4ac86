import { tmpdir } from 'node:os'
import { livingProcesses } from '@tolvane/testkit/models/living-processes.ts'
import { expect, test, vi } from 'vitest'
import { inheritableEnv, run } from './process-runner.ts'

const cwd = tmpdir()
const script = (code: string, options: { timeoutMs?: number; stdin?: string } = {}) =>
  run(process.execPath, ['-e', code], { cwd, timeoutMs: 10_000, ...options })

test('input, both outputs and the exit code pass whole', async () => {
  const text = '“Grüße” $$ `rm -rf` %PATH% 漢字 '.repeat(20_000)
  const echo = "process.stdin.pipe(process.stdout); console.error('noted'); process.exitCode = 3"
  expect(await script(echo, { stdin: text })).toEqual({ stdout: text, stderr: 'noted\n', code: 3, timedOut: false })
})

test('a child that reads nothing of a long input has not failed', async () => {
  expect(await script('process.exit(0)', { stdin: 'x'.repeat(5_000_000) })).toMatchObject({ code: 0, timedOut: false })
})

test('a child ended by a signal has no exit code', async () => {
  expect(await script("process.kill(process.pid, 'SIGKILL')")).toMatchObject({ code: null, timedOut: false })
})

test('a program that is not there fails the run', async () => {
  await expect(run('tolvane-no-such-program', [], { cwd, timeoutMs: 1000 })).rejects.toThrow('tolvane-no-such-program')
})

/** Deaf to SIGTERM, with a child that is deaf too. Prints both process ids. */
const STUBBORN = `
  process.on('SIGTERM', () => {})
  setInterval(() => {}, 1000)
  if (!process.env.INNER) {
    const { spawn } = require('node:child_process')
    const inner = spawn(process.execPath, ['-e', process.argv[1]], { env: { INNER: '1' }, stdio: ['ignore', 'inherit', 'inherit'] })
    console.log(process.pid, inner.pid)
  }`

test('past its time limit a run ends at once, and two seconds later all that it started has gone', async () => {
  const startedAt = performance.now()
  const ended = await run(process.execPath, ['-e', STUBBORN, STUBBORN], { cwd, timeoutMs: 1000 })
  expect(performance.now() - startedAt).toBeLessThan(2000)
  expect(ended).toMatchObject({ code: null, timedOut: true })
  const pids = ended.stdout.trim().split(' ').map(Number)
  expect(pids).toHaveLength(2)
  expect(livingProcesses(pids)).toEqual(pids)
  await vi.waitFor(() => expect(livingProcesses(pids)).toEqual([]), { timeout: 5000 })
})

test('a child learns none of the application’s secrets', () => {
  const env = { PATH: '/bin', HOME: '/home/ada', ANTHROPIC_API_KEY: 'k', TOLVANE_CODEX_PATH: 'c', LANG: undefined }
  expect(inheritableEnv(env)).toEqual({ PATH: '/bin', HOME: '/home/ada' })
})

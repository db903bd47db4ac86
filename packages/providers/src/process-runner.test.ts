/*
 * Runs real Node processes through `run` and checks what comes back: output, exit code, and which
 * processes are left after a time limit. The time-limit tests fake the timers of this process
 * only, so hours pass at once while children, signals and pipes stay real. The last test checks
 * which environment variables a child may inherit.
 */
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { livingProcesses } from '@tolvane/testkit/models/living-processes.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { inheritableEnv, run } from './process-runner.ts'

const cwd = tmpdir()
const script = (code: string, options: { timeoutMs?: number; stdin?: string } = {}) =>
  run(process.execPath, ['-e', code], { cwd, timeoutMs: 100_000, ...options })

test('input, both outputs and the exit code pass whole', async () => {
  // Long enough to arrive in many chunks, so a character of several bytes can be split between two
  // of them and must still be decoded whole.
  const text = '“Grüße” $$ `rm -rf` %PATH% 漢字 '.repeat(20_000)
  const echo = "process.stdin.pipe(process.stdout); console.error('noted'); process.exitCode = 3"
  expect(await script(echo, { stdin: text })).toEqual({ stdout: text, stderr: 'noted\n', code: 3, timedOut: false })
})

// The input is far more than a pipe holds, so writing it fails once the child has gone. That error
// must not fail the run.
test('a child that reads nothing of a long input has not failed', async () => {
  expect(await script('process.exit(0)', { stdin: 'x'.repeat(5_000_000) })).toMatchObject({ code: 0, timedOut: false })
})

test('a child ended by a signal has no exit code', async () => {
  expect(await script("process.kill(process.pid, 'SIGKILL')")).toMatchObject({ code: null, timedOut: false })
})

test('a program that is not there fails the run', async () => {
  await expect(run('tolvane-no-such-program', [], { cwd, timeoutMs: 1000 })).rejects.toThrow('tolvane-no-such-program')
})

/** Deaf to SIGTERM, with a child that is deaf too. Each writes its process id into the file once it is. */
const STUBBORN = `
  process.on('SIGTERM', () => {})
  setInterval(() => {}, 1000)
  require('node:fs').appendFileSync(process.argv[2], process.pid + ' ')
  if (process.argv[3]) require('node:child_process').spawn(process.execPath, ['-e', process.argv[1], '', process.argv[2]])`

test('past its time limit a run ends at once, and two seconds later all that it started has gone', async () => {
  // `run` sets its limit and its delayed kill with these two functions. Everything else keeps its
  // real pace.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const file = path.join(mkdtempSync(path.join(tmpdir(), 'tolvane-')), 'pids')
  onTestFinished(() => rmSync(path.dirname(file), { recursive: true }))
  const timeoutMs = 3_600_000
  // `STUBBORN` is passed twice: once as the code to run, once as `argv[1]`, so that the process
  // can hand it on. The file is `argv[2]`, and any text in `argv[3]` makes it start a child. That
  // child gets no `argv[3]`, so the chain ends at two processes.
  const running = run(process.execPath, ['-e', STUBBORN, STUBBORN, file, 'and a child'], { cwd, timeoutMs })
  const pids = () => readFileSync(file, 'utf8').trim().split(' ').map(Number)
  await expect.poll(pids).toHaveLength(2)

  vi.advanceTimersByTime(timeoutMs)
  expect(await running).toMatchObject({ code: null, timedOut: true })
  // The run has already resolved, yet both live on, since they ignore SIGTERM. The SIGKILL two
  // seconds later reaches the child through the process group.
  expect(livingProcesses(pids())).toEqual(pids())
  vi.advanceTimersByTime(2000)
  await expect.poll(() => livingProcesses(pids())).toEqual([])
})

test('a browser that a sign-in has opened outlives the time limit', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  const file = path.join(mkdtempSync(path.join(tmpdir(), 'tolvane-')), 'pids')
  onTestFinished(() => rmSync(path.dirname(file), { recursive: true }))
  const timeoutMs = 300_000
  const args = ['-e', STUBBORN, STUBBORN, file, 'and a browser']
  const running = run(process.execPath, args, { cwd, timeoutMs, opensBrowser: true })
  const pids = () => readFileSync(file, 'utf8').trim().split(' ').map(Number)
  await expect.poll(pids).toHaveLength(2)
  // The parent writes its id before it starts the child, so the second id is the browser's.
  const [, browser = 0] = pids()
  // Nothing in `run` will end this process, so the test has to.
  onTestFinished(() => void process.kill(browser, 'SIGKILL'))

  vi.advanceTimersByTime(timeoutMs)
  expect(await running).toMatchObject({ timedOut: true })
  vi.advanceTimersByTime(2000)
  // With `opensBrowser` the signals go to the child alone and not to its group, so just the
  // browser is left.
  await expect.poll(() => livingProcesses(pids())).toEqual([browser])
})

// What is not on the list stays behind: here the API key, the application's own variable and
// `DISPLAY`, which `browserEnv` passes instead. `LANG` is on the list but has no value, so it is
// left out.
test('a child finds its own settings, and learns none of the application’s secrets', () => {
  const env = {
    PATH: '/bin',
    HOME: '/home/ada',
    CODEX_HOME: '/codex',
    CLAUDE_CONFIG_DIR: '/claude',
    HTTPS_PROXY: 'http://proxy.example',
    ANTHROPIC_API_KEY: 'k',
    TOLVANE_CODEX_PATH: 'c',
    DISPLAY: ':0',
    LANG: undefined,
  }
  const settings = {
    HOME: '/home/ada',
    CODEX_HOME: '/codex',
    CLAUDE_CONFIG_DIR: '/claude',
    HTTPS_PROXY: 'http://proxy.example',
  }
  expect(inheritableEnv(env)).toEqual({ PATH: '/bin', ...settings })
})

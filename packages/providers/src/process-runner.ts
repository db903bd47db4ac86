import { type ChildProcess, spawn } from 'node:child_process'
import type { Readable } from 'node:stream'
import { resolveCommand } from './command-resolution.ts'

export interface ProcessOptions {
  readonly timeoutMs: number
  readonly cwd: string
  /** Written whole, then closed. Absent: the child has no standard input. */
  readonly stdin?: string
  readonly env?: Readonly<Record<string, string>>
  /** It may open the user's own browser, which stays open whatever becomes of the run. */
  readonly opensBrowser?: boolean
  /** Ends the child, and the run fails. */
  readonly signal?: AbortSignal
}

export interface ProcessResult {
  readonly stdout: string
  readonly stderr: string
  /** Null when the time limit or a signal ended the child. */
  readonly code: number | null
  readonly timedOut: boolean
}

const KILL_AFTER_MS = 2_000

/**
 * Runs an outside program to its end or to its time limit, never through a shell. Fails only when the program cannot
 * be started.
 */
export async function run(command: string, args: readonly string[], options: ProcessOptions): Promise<ProcessResult> {
  const { file, prefix } = resolveCommand(command)
  const child = spawn(file, [...prefix, ...args], {
    cwd: options.cwd,
    env: { ...inheritableEnv(), ...options.env },
    stdio: [options.stdin === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
    detached: leadsGroup,
    windowsHide: true,
    signal: options.signal,
  })
  alive.add(child)
  if (options.opensBrowser) besideBrowser.add(child)
  const stdout = collected(child.stdout)
  const stderr = collected(child.stderr)
  child.stdin?.on('error', () => {}) // It ended without reading its input. Its exit code says more.
  child.stdin?.end(options.stdin)

  return new Promise((resolve, reject) => {
    let timedOut = false
    const timer = setTimeout(() => {
      timedOut = true
      terminate(child)
      resolve({ stdout: stdout(), stderr: stderr(), code: null, timedOut })
      // Nobody listens any more, and a process that escaped its group could talk for ever.
      child.stdout?.destroy()
      child.stderr?.destroy()
    }, options.timeoutMs)
    const ended = () => {
      clearTimeout(timer)
      if (!timedOut) alive.delete(child)
    }
    child.on('error', (error) => {
      ended()
      reject(error)
    })
    child.on('close', (code) => {
      ended()
      resolve({ stdout: stdout(), stderr: stderr(), code, timedOut })
    })
  })
}

/** Stops the child and all that it started: with a request at first, two seconds later without. */
function terminate(child: ChildProcess): void {
  signal(child, 'SIGTERM')
  const kill = () => {
    signal(child, 'SIGKILL')
    alive.delete(child)
  }
  setTimeout(kill, KILL_AFTER_MS).unref()
}

/**
 * What an outside program needs to be found, to find its own settings, and to reach its service. A list of what may pass,
 * not of what may not: a missing variable shows at once, a key that leaked never does.
 */
export function inheritableEnv(env: NodeJS.ProcessEnv = process.env): Record<string, string> {
  return variables(env, INHERITED)
}

/** What a program needs besides to open the user's own browser where the user sees it. */
export function browserEnv(env: NodeJS.ProcessEnv = process.env): Record<string, string> {
  return variables(env, SESSION)
}

const INHERITED = [
  ...['PATH', 'Path', 'PATHEXT', 'SystemRoot', 'windir', 'COMSPEC', 'TEMP', 'TMP', 'TMPDIR', 'HOME', 'USERPROFILE'],
  ...['APPDATA', 'LOCALAPPDATA', 'XDG_CONFIG_HOME', 'XDG_CACHE_HOME', 'CODEX_HOME', 'CLAUDE_CONFIG_DIR', 'LANG'],
  ...['LC_ALL', 'TZ', 'HTTPS_PROXY', 'https_proxy', 'HTTP_PROXY', 'http_proxy', 'NO_PROXY', 'no_proxy'],
]

const SESSION = [
  ...['DISPLAY', 'WAYLAND_DISPLAY', 'XAUTHORITY', 'XDG_RUNTIME_DIR', 'DBUS_SESSION_BUS_ADDRESS'],
  ...['BROWSER', 'XDG_CURRENT_DESKTOP', 'XDG_DATA_DIRS'], // Which browser that is, and where it was installed.
]

function variables(env: NodeJS.ProcessEnv, names: readonly string[]): Record<string, string> {
  const found: Record<string, string> = {}
  for (const name of names) {
    const value = env[name]
    if (value !== undefined) found[name] = value
  }
  return found
}

/** A child that leads a process group can be signalled together with whatever it starts. Windows has no such groups. */
const leadsGroup = process.platform !== 'win32'

/** Nobody would hold these to their time limit once the application has gone, so they go with it. */
const alive = new Set<ChildProcess>()
process.on('exit', () => {
  // One that is asked to end can take its own helpers with it.
  for (const child of alive) signal(child, besideBrowser.has(child) ? 'SIGTERM' : 'SIGKILL')
})

/** A browser that such a child was the first to open belongs to its group. So it is signalled alone. */
const besideBrowser = new WeakSet<ChildProcess>()

function signal(child: ChildProcess, name: NodeJS.Signals): void {
  try {
    if (leadsGroup && child.pid !== undefined && !besideBrowser.has(child)) process.kill(-child.pid, name)
    else child.kill(name)
  } catch {
    // It has gone already.
  }
}

function collected(stream: Readable | null): () => string {
  let text = ''
  stream?.setEncoding('utf8').on('data', (chunk: string) => {
    text += chunk
  })
  return () => text
}

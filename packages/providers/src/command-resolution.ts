import { existsSync, readFileSync } from 'node:fs'
import { win32 } from 'node:path'

/** What a command name really runs. */
export interface ResolvedCommand {
  readonly file: string
  /** Arguments that come before the caller's own: the script that a shim wraps. */
  readonly prefix: readonly string[]
}

/** What the search looks at. */
export interface CommandHost {
  readonly platform: NodeJS.Platform
  readonly env: Readonly<NodeJS.ProcessEnv>
  /** The application's own executable. It runs scripts too. */
  readonly execPath: string
  fileExists(path: string): boolean
  readText(path: string): string
}

const thisHost: CommandHost = {
  platform: process.platform,
  env: process.env,
  execPath: process.execPath,
  fileExists: existsSync,
  readText: (path) => readFileSync(path, 'utf8'),
}

/**
 * Only Windows needs this: it searches no PATH for a program, and starts no script or shim by itself. A shim is never
 * handed to the command interpreter, which would read mail text as commands and cut it at 8,191 characters.
 */
export function resolveCommand(command: string, host = thisHost): ResolvedCommand {
  const found = host.platform === 'win32' ? findInstalledCommand(command, host) : null
  if (found === null) return { file: command, prefix: [] }
  const program = isShim(found) ? (wrappedProgram(found, host) ?? found) : found
  if (!isScript(program)) return { file: program, prefix: [] }
  // Named whole: before the program the PATH may have a shim of that name, which can't be started either.
  return { file: findOnPath('node.exe', host) ?? host.execPath, prefix: [program] }
}

/** Says what was found, for a command that is there but does not start. */
export function describeResolution(command: string, host = thisHost): string | null {
  const found = host.platform === 'win32' ? findInstalledCommand(command, host) : null
  if (found === null) return null
  const { file, prefix } = resolveCommand(command, host)
  if (prefix.length === 0) return `It resolved to ${file}.`
  return `It resolved to ${found}, which wraps ${prefix.join(' ')}, run with ${file}.`
}

function findInstalledCommand(command: string, host: CommandHost): string | null {
  return findOnPath(command, host) ?? codexOfDesktopApp(command, host)
}

/** Searches as Windows' own command interpreter does. */
function findOnPath(command: string, { env, fileExists }: CommandHost): string | null {
  const places = /[\\/]/.test(command) ? [''] : listed(env.PATH)
  const extensions = ['.exe', '.com', ...listed(env.PATHEXT ?? '.COM;.EXE;.BAT;.CMD').map((it) => it.toLowerCase())]
  for (const place of places) {
    const path = win32.join(place, command)
    const candidates = [...(win32.extname(path) === '' ? [] : [path]), ...extensions.map((it) => path + it)]
    const found = candidates.find(fileExists)
    if (found !== undefined) return found
  }
  return null
}

/** The Codex desktop application keeps the same agent without putting it on the PATH. */
function codexOfDesktopApp(command: string, { platform, env, fileExists }: CommandHost): string | null {
  if (platform !== 'win32' || !/^codex(\.exe)?$/i.test(command)) return null
  const places = env.TOLVANE_CODEX_PATH ? [env.TOLVANE_CODEX_PATH] : []
  if (env.USERPROFILE) {
    const folder = win32.join(env.USERPROFILE, '.codex')
    places.push(
      win32.join(folder, '.sandbox-bin', 'codex.exe'),
      win32.join(folder, 'plugins', '.plugin-appserver', 'codex.exe'),
    )
  }
  return places.find(fileExists) ?? null
}

/**
 * Package managers write a shim that hands its arguments on to a script or a program beside it, in a line that ends with
 * "%~dp0\…\tool.js" %* or "%dp0%\…\tool.exe" %*.
 */
function wrappedProgram(shim: string, { fileExists, readText }: CommandHost): string | null {
  let text: string
  try {
    text = readText(shim)
  } catch {
    return null // Windows will say why when it starts the shim itself.
  }
  const relative = /"%~?dp0%?[\\/]?([^"]*\.(?:[cm]?js|exe))"\s+%\*/i.exec(text)?.[1]
  if (relative === undefined) return null
  const program = win32.join(win32.dirname(shim), ...relative.split(/[\\/]/))
  return fileExists(program) ? program : null
}

const isShim = (path: string) => /\.(cmd|bat)$/i.test(path)
const isScript = (path: string) => /\.[cm]?js$/i.test(path)

function listed(value = ''): string[] {
  return value.split(';').filter((entry) => entry !== '')
}

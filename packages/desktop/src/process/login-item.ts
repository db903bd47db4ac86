import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import type { LoginItem } from '../desktop.ts'
import { settingsFolder } from './folders.ts'

/**
 * `command` starts the application; `folder` is where it has to be started, or null when that doesn't matter. The entry holds
 * this process's PATH: at login it lacks what terminals add, such as the folder of `codex`.
 */
export function loginItem(appName: string, command: readonly string[], folder: string | null): LoginItem {
  const hidden = [...command, '--hidden']
  if (process.platform === 'win32') return new RunKey(appName, hidden)
  const id = appName.toLowerCase()
  if (process.platform === 'darwin') {
    const file = path.join(homedir(), 'Library/LaunchAgents', `${id}.plist`)
    return new LoginFile(file, launchAgent(id, hidden, folder))
  }
  const file = path.join(settingsFolder(), 'autostart', `${id}.desktop`)
  return new LoginFile(file, autostartEntry(appName, hidden, folder))
}

/** Desktops start what a file in a certain folder says. */
class LoginFile implements LoginItem {
  readonly #file: string
  readonly #content: string

  constructor(file: string, content: string) {
    this.#file = file
    this.#content = content
  }

  opensAtLogin(): boolean {
    return isSwitchedOn(textOf(this.#file))
  }

  setOpenAtLogin(open: boolean): void {
    if (open) {
      mkdirSync(path.dirname(this.#file), { recursive: true })
      writeFileSync(this.#file, this.#content)
    } else rmSync(this.#file, { force: true })
  }
}

/** What Windows starts for the user is a value in the registry. */
class RunKey implements LoginItem {
  static readonly #key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Run'
  readonly #name: string
  readonly #command: string
  /** Null until it was asked for: each question starts a program, and everyone waits for it. */
  #isOn: boolean | null = null

  constructor(name: string, command: readonly string[]) {
    this.#name = name
    this.#command = command.map((part) => `"${part}"`).join(' ')
  }

  opensAtLogin(): boolean {
    this.#isOn ??= this.#hasValue()
    return this.#isOn
  }

  setOpenAtLogin(open: boolean): void {
    if (open) this.#reg('add', '/t', 'REG_SZ', '/d', this.#command, '/f')
    else if (this.#hasValue()) this.#reg('delete', '/f')
    this.#isOn = open
  }

  #hasValue(): boolean {
    try {
      this.#reg('query')
      return true
    } catch {
      return false
    }
  }

  #reg(action: string, ...options: string[]): void {
    const args = [action, RunKey.#key, '/v', this.#name, ...options]
    execFileSync('reg', args, { stdio: 'ignore', windowsHide: true })
  }
}

function textOf(file: string): string | null {
  try {
    return readFileSync(file, 'utf8')
  } catch {
    return null
  }
}

/** Desktops' own settings leave the file and mark it as off. */
function isSwitchedOn(content: string | null): boolean {
  return content !== null && !/^(Hidden\s*=\s*true|X-GNOME-Autostart-enabled\s*=\s*false)\s*$/m.test(content)
}

function autostartEntry(name: string, command: readonly string[], folder: string | null): string {
  // Not every desktop reads the entry's own key for the folder.
  const place = folder === null ? [] : [`--chdir=${folder}`]
  const whole = ['env', ...place, `PATH=${process.env.PATH}`, ...command]
  return `[Desktop Entry]
Type=Application
Name=${name}
Exec=${whole.map(quoteForEntry).join(' ')}
Icon=${name.toLowerCase()}
Terminal=false
X-GNOME-Autostart-enabled=true
`
}

/** Some characters are escaped once for the quotes, and every backslash again for the file. */
function quoteForEntry(part: string): string {
  const quoted = part.replace(/["`$\\]/g, '\\$&')
  return `"${quoted.replaceAll('\\', '\\\\').replaceAll('%', '%%')}"`
}

function launchAgent(id: string, command: readonly string[], folder: string | null): string {
  const text = (value: string) => `<string>${value.replace(/[&<>]/g, (sign) => `&#${sign.charCodeAt(0)};`)}</string>`
  const startIn = folder === null ? '' : `<key>WorkingDirectory</key>${text(folder)}`
  const variables = `<dict><key>PATH</key>${text(process.env.PATH ?? '')}</dict>`
  return `<?xml version="1.0" encoding="UTF-8"?>
<plist version="1.0"><dict>
<key>Label</key>${text(id)}
<key>RunAtLoad</key><true/>${startIn}
<key>EnvironmentVariables</key>${variables}
<key>ProgramArguments</key><array>${command.map(text).join('')}</array>
</dict></plist>
`
}

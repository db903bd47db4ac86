import { homedir, tmpdir } from 'node:os'
import path from 'node:path'
import type { Desktop, PathName } from '../desktop.ts'

/** Where everything lies. Makes no folder. */
export class Folders implements Pick<Desktop, 'path' | 'setPath'> {
  readonly #appName: string
  readonly #appFolder: string
  readonly #fixed = new Map<PathName, string>()

  constructor(appName: string, appFolder: string) {
    this.#appName = appName
    this.#appFolder = appFolder
  }

  path(name: PathName): string {
    const folder = this.#fixed.get(name) ?? this.#usual(name)
    this.#fixed.set(name, folder)
    return folder
  }

  setPath(name: 'userData' | 'sessionData', folder: string): void {
    // Some files would lie here and some there.
    if (this.#fixed.has(name)) throw new Error(`The folder "${name}" is in use and can't move any more.`)
    this.#fixed.set(name, path.resolve(folder))
  }

  #usual(name: PathName): string {
    switch (name) {
      case 'userData':
        return path.join(settingsFolder(), this.#appName)
      case 'sessionData':
        return path.join(this.path('userData'), 'session')
      case 'logs':
        return path.join(this.path('userData'), 'logs')
      case 'temp':
        return tmpdir()
      case 'app':
        return this.#appFolder
      case 'resources':
        return path.dirname(this.#appFolder)
    }
  }
}

/** Where programs keep what belongs to one user. */
export function settingsFolder(): string {
  const { APPDATA, XDG_CONFIG_HOME } = process.env
  if (process.platform === 'darwin') return path.join(homedir(), 'Library/Application Support')
  if (process.platform === 'win32') return APPDATA ?? path.join(homedir(), 'AppData/Roaming')
  // The standard says that a relative folder counts as none.
  return XDG_CONFIG_HOME && path.isAbsolute(XDG_CONFIG_HOME) ? XDG_CONFIG_HOME : path.join(homedir(), '.config')
}

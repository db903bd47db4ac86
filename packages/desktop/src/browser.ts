import { accessSync, closeSync, constants, openSync, readSync } from 'node:fs'
import path from 'node:path'

const NAMES = [
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
  'brave-browser',
]
/** Chrome is often the default browser, and would get the user's links while it draws our windows. */
const MAC_NAMES = ['Chromium', 'Microsoft Edge', 'Brave Browser', 'Google Chrome']
const WINDOWS_PROGRAMS = ['Google/Chrome/Application/chrome.exe', 'Microsoft/Edge/Application/msedge.exe']

/** The program that draws the windows, or null when the machine has none. */
export function findBrowser(): string | null {
  const found = places().filter(canRun)
  return found.find((file) => !isSnap(file)) ?? found[0] ?? null
}

/** Ubuntu's Chromium, or a script that starts it. It can't reach hidden folders, and so not the one with our data. */
export function isSnap(browser: string): boolean {
  return browser.startsWith('/snap/') || (process.platform === 'linux' && startOf(browser).includes('/snap/'))
}

function startOf(file: string): string {
  const start = Buffer.alloc(4096)
  const handle = openSync(file, 'r')
  try {
    return start.toString('latin1', 0, readSync(handle, start))
  } finally {
    closeSync(handle)
  }
}

function places(): string[] {
  const { env, platform } = process
  if (platform === 'darwin') return MAC_NAMES.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`)
  if (platform === 'win32') {
    const folders = [env.PROGRAMFILES, env['PROGRAMFILES(X86)'], env.LOCALAPPDATA].filter(
      (folder) => folder !== undefined,
    )
    return folders.flatMap((folder) => WINDOWS_PROGRAMS.map((program) => path.join(folder, program)))
  }
  const folders = (env.PATH ?? '').split(path.delimiter)
  return folders.flatMap((folder) => NAMES.map((name) => path.join(folder, name)))
}

function canRun(file: string): boolean {
  try {
    accessSync(file, constants.X_OK)
    return true
  } catch {
    return false
  }
}

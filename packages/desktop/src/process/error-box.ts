import { spawnSync } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { findBrowser } from '../browser.ts'
import { escapeMarkup } from '../bus/markup.ts'
import { hasDisplay } from '../windows.ts'

type Command = readonly [program: string, ...args: string[]]

/** Blocks until the box is closed. Where nothing can draw one, the text stands in the terminal alone. */
export function showErrorBox(title: string, text: string): void {
  console.error(`${title}\n${text}`)
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvanemail-box-'))
  try {
    boxes(title, text, folder).some((command) => isShown(command, { BOX_TITLE: title, BOX_TEXT: text }))
  } finally {
    rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
  }
}

/** What could show it on this system, the best first. */
function boxes(title: string, text: string, folder: string): Command[] {
  if (process.platform === 'darwin') {
    const script = ['on run a', 'display alert (item 1 of a) message (item 2 of a) as critical', 'end run']
    return [['osascript', ...script.flatMap((line) => ['-e', line]), title, text]]
  }
  if (process.platform === 'win32') {
    const show = "[void][Windows.MessageBox]::Show($env:BOX_TEXT, $env:BOX_TITLE, 'OK', 'Error')"
    return [['powershell', '-NoProfile', '-Command', `Add-Type -AssemblyName PresentationFramework; ${show}`]]
  }
  if (!hasDisplay()) return []
  return [
    ['zenity', '--error', '--no-markup', '--width=480', `--title=${title}`, `--text=${text}`],
    ['kdialog', '--title', title, '--error', text],
    ...browserBox(title, text, folder),
    ['xmessage', '-center', '-title', title, text],
    ['notify-send', '-u', 'critical', title, escapeMarkup(text)],
  ]
}

function browserBox(title: string, text: string, folder: string): Command[] {
  const browser = findBrowser()
  if (!browser) return []
  const page = `<title>${escapeMarkup(title)}</title>
    <style>body { margin: 24px; color: #eee; background: #131415; font: 15px sans-serif; white-space: pre-wrap }</style>
    <p>${escapeMarkup(text)}</p><button autofocus onclick="window.close()">OK</button>`
  const flags = ['--test-type', '--no-first-run', '--password-store=basic', '--window-size=560,360']
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const address = `--app=data:text/html;charset=utf-8,${encodeURIComponent(page)}`
  return [[browser, ...flags, ...asRoot, `--user-data-dir=${folder}`, address]]
}

/** A box that the user closed may end with an error too; one that couldn't be shown ends at once. */
function isShown([program, ...args]: Command, texts: Record<string, string>): boolean {
  const began = Date.now()
  const env = { ...process.env, ...texts }
  const { error, status } = spawnSync(program, args, { stdio: 'ignore', timeout: 600_000, env })
  return !error && (status === 0 || Date.now() - began > 400)
}

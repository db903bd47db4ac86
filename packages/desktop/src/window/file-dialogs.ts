import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { homedir } from 'node:os'
import path from 'node:path'
import type { AppWindow, Dialogs, FileFilter } from '../desktop.ts'
import { DARK } from '../engine/start-engine.ts'
import type { EngineWindow } from './window.ts'

type SaveOptions = Parameters<Dialogs['saveFile']>[1]
type Command = readonly [program: string, ...args: string[]]

export class FileDialogs implements Dialogs {
  /** Where the user saved last. */
  #folder = homedir()

  async openFiles(window: AppWindow, { multiple, filter }: Parameters<Dialogs['openFiles']>[1]): Promise<string[]> {
    const accept = filter?.extensions.map((extension) => `.${extension}`).join() ?? ''
    const world = worldOf(window)
    return world ? world.paths(await world.callForUser('chooseFiles', accept, multiple)) : []
  }

  /** The engine has a dialog for this too, but on Linux it replaces files without a question. */
  async saveFile(
    window: AppWindow,
    { proposedName, title = 'Save file', filter }: SaveOptions,
  ): Promise<string | null> {
    const proposal = path.join(this.#folder, proposedName.replaceAll(/[/\\]/g, '_'))
    const file = (await fromSystem(saveDialogs(title, proposal, filter))) ?? (await typedPath(window, title, proposal))
    if (!file) return null
    this.#folder = path.dirname(file)
    return file
  }
}

function worldOf(window: AppWindow) {
  return (window as EngineWindow).world // there are no other windows
}

/** The programs that can ask here, the best first. All of them ask before a file is replaced. */
function saveDialogs(title: string, proposal: string, filter?: FileFilter): Command[] {
  const patterns = filter?.extensions.map((extension) => `*.${extension}`).join(' ')
  if (process.platform === 'darwin') {
    const place = 'default name (item 2 of a) default location (POSIX file (item 3 of a))'
    const script = ['on run a', `POSIX path of (choose file name with prompt (item 1 of a) ${place})`, 'end run']
    const args = [title, path.basename(proposal), path.dirname(proposal)]
    return [['osascript', ...script.flatMap((line) => ['-e', line]), ...args]]
  }
  return [
    [
      'zenity',
      ...['--file-selection', '--save', '--confirm-overwrite', `--title=${title}`, `--filename=${proposal}`],
      ...(filter ? [`--file-filter=${filter.name} | ${patterns}`] : []),
    ],
    ['kdialog', '--title', title, '--getsavefilename', proposal, ...(filter ? [`${filter.name} (${patterns})`] : [])],
  ]
}

/** The chosen path, '' when the user cancelled, or null when none of the programs can run. */
async function fromSystem(dialogs: readonly Command[]): Promise<string | null> {
  for (const [program, ...args] of dialogs) {
    const answer = await new Promise<string | null>((resolve) => {
      const dialog = execFile(program, args, { env: { ...process.env, ...DARK } }, (error, output) => {
        process.off('exit', close)
        const hasNotStarted = typeof error?.code === 'string' // else it is the program's exit code
        resolve(hasNotStarted ? null : error ? '' : output.replace(/\n$/, ''))
      })
      const close = () => dialog.kill() // else it would stay on the screen, and nobody would hear its answer
      process.on('exit', close)
    })
    if (answer !== null) return answer
  }
  return null
}

/** Where no program shows a dialog, the window itself asks for the path. */
async function typedPath(window: AppWindow, title: string, proposal: string): Promise<string | null> {
  const world = worldOf(window)
  const answer = await world?.callForUser('ask', title, proposal)
  if (!answer?.value) return null
  const file = path.resolve(path.dirname(proposal), answer.value)
  const mayWrite = !existsSync(file) || (await world?.callForUser('agrees', `Replace ${file}?`))?.value
  return mayWrite ? file : typedPath(window, title, file)
}

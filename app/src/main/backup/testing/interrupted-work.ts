import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'

/** For a process of its own, which says in the end whose store it has open. */
export interface InterruptedWork {
  readonly folder: string
  /** How many files it changes before it is killed, or can change no other. */
  readonly changes: number
  readonly ending: 'killed' | 'disk gone'
  /** What it stages. Absent: it only starts, and what is staged takes the store's place. */
  readonly backup?: string
  /** The staged key can't take its place, so that everything has to go back. */
  readonly isKeyStuck?: boolean
}

const { folder, changes, ending, backup, isKeyStuck }: InterruptedWork = JSON.parse(process.argv[2] ?? '')
let left = changes
for (const name of ['renameSync', 'rmSync', 'writeFileSync'] as const) {
  const change = fs[name] as (file: string, ...rest: unknown[]) => void
  const counted: typeof change = (file, ...rest) => {
    if (left-- <= 0) {
      if (ending === 'killed') process.kill(process.pid, 'SIGKILL')
      throw new Error('The disk is gone.')
    }
    if (isKeyStuck && name === 'renameSync' && file.endsWith('restore.pending.key')) throw new Error('It is stuck.')
    change(file, ...rest)
  }
  Object.assign(fs, { [name]: counted })
}
syncBuiltinESMExports()

const { startOn } = await import('./profile.ts')
const desktop = new FakeDesktop(folder)
desktop.secrets.missing = 'There is no keyring.'
const app = startOn(desktop)
console.log(app.owner())
if (backup) {
  desktop.dialogs.filesToOpen = [backup]
  await app.restore()
}

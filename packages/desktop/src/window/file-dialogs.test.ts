/*
 * Checks how a place to save is asked for, with shell scripts in a temporary folder standing in
 * for the system's dialog programs. `PATH` names that folder alone, so no installed dialog can
 * open. The order matters: the first table needs a folder in which neither program can run, and
 * the later tests then write a `zenity` that does.
 */
import { execFileSync } from 'node:child_process'
import { chmodSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeEach, expect, test, vi } from 'vitest'
import { FileDialogs } from './file-dialogs.ts'
import type { EngineWindow } from './window.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-dialogs-'))
const there = path.join(folder, 'there.txt')
const fresh = path.join(folder, 'fresh.txt')
writeFileSync(there, 'precious')
writeFileSync(path.join(folder, 'kdialog'), '', { mode: 0o644 }) // there, but it can't run
beforeEach(() => {
  vi.stubEnv('PATH', folder)
})
afterAll(() => rmSync(folder, { recursive: true }))

/** A window whose user types these answers, one after the other. */
function windowOf(answers: unknown[]): EngineWindow {
  // Both the question for a path and the one about replacing take from this queue. When it is
  // empty the value is undefined, which counts as cancelling.
  const world = { callForUser: async () => ({ value: answers.shift() }) }
  return { world } as unknown as EngineWindow
}

// With `[there, false, fresh]` the first path exists, so the window asks whether to replace it.
// The refusal leads to a second question for a path, and `fresh` needs no consent.
test.each([
  ['a new path', [fresh], fresh],
  ['nothing', [null], null],
  ['a path to replace', [there, true], there],
  ['a path not to replace, then a new one', [there, false, fresh], fresh],
  ['a path not to replace, then nothing', [there, false, null], null],
])('where no program asks, the window does, and the user types %s', async (_what, answers, file) => {
  expect(await new FileDialogs().saveFile(windowOf(answers), { proposedName: 'note.txt' })).toBe(file)
  // An answer left over would mean that a question was not asked.
  expect(answers).toEqual([])
})

test('the program is told what is wanted, and a cancelled dialog gives nothing', async () => {
  const program = path.join(folder, 'zenity')
  // Uses what the shell has built in, since `PATH` leads to no other tools. Reading from an empty
  // file fails, so the script ends with an error code, as for a cancelled dialog.
  writeFileSync(
    program,
    `#!/bin/sh\nprintf '%s\\n' "$@" > '${folder}/args'\nread -r answer < '${folder}/answer' && echo "$answer"\n`,
  )
  chmodSync(program, 0o755)
  const dialogs = new FileDialogs()
  const options = { proposedName: '../note.txt', title: 'Save it', filter: { name: 'Text', extensions: ['txt', 'md'] } }
  const save = () => dialogs.saveFile(windowOf([]), options)
  writeFileSync(path.join(folder, 'answer'), `${fresh}\n`)
  expect(await save()).toBe(fresh)
  writeFileSync(path.join(folder, 'answer'), '')
  // Cancelling gives '' and not null, so the window is not asked as well.
  expect(await save()).toBe(null)
  // The second call has overwritten the arguments of the first, so the proposal already lies in
  // the folder of `fresh`. The slash in the proposed name has become an underscore.
  expect(readFileSync(path.join(folder, 'args'), 'utf8').split('\n')).toEqual(
    expect.arrayContaining([
      '--confirm-overwrite',
      '--title=Save it',
      `--filename=${path.join(folder, '.._note.txt')}`, // where the user saved last
      '--file-filter=Text | *.txt *.md',
    ]),
  )
})

test('an open dialog ends with the application', async () => {
  const mark = path.join(folder, 'process')
  // The number is written under another name and then moved, so whoever sees `mark` can read it
  // whole. `exec` keeps the process number, so it stays that of the sleeping program.
  writeFileSync(
    path.join(folder, 'zenity'),
    `#!/bin/sh\necho $$ > '${mark}.new'\n/bin/mv '${mark}.new' '${mark}'\nexec /bin/sleep 60\n`,
  )
  chmodSync(path.join(folder, 'zenity'), 0o755)
  const program = `
    const { FileDialogs } = await import(${JSON.stringify(new URL('./file-dialogs.ts', import.meta.url).href)})
    new FileDialogs().saveFile({}, { proposedName: 'note.txt' })
    setInterval(() => fs.existsSync(${JSON.stringify(mark)}) && process.exit(), 10)`
  // Returns only once that process has ended, and with it its exit handler has run.
  execFileSync(process.execPath, ['--input-type=module', '--eval', `import fs from 'node:fs';${program}`])
  const dialog = Number(readFileSync(mark, 'utf8'))
  // Signal 0 only asks whether the process exists. Left alone it would sleep for 60 seconds, well
  // past this limit.
  await vi.waitFor(() => expect(() => process.kill(dialog, 0)).toThrow('ESRCH'), 10_000)
})

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { createInterface } from 'node:readline'
import { expect, onTestFinished, test } from 'vitest'

test('one process at a time has the folder, also after a kill', async () => {
  const root = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(root, { recursive: true }))
  const folder = path.join(root, 'a-folder-with-a-long-name'.repeat(5)) // longer than the address of a socket can be
  let holder = await launch(folder)
  expect(holder.answer).toBe('locked')
  for (let round = 0; round < 2; round++) {
    expect((await launch(folder)).answer).toBe('told the first')
    expect(await holder.nextLine()).toBe('heard of a second launch')

    holder.process.kill('SIGKILL')
    await once(holder.process, 'exit')
    const pair = await Promise.all([launch(folder), launch(folder)])
    expect(pair.map(({ answer }) => answer).sort()).toEqual(['locked', 'told the first'])
    holder = pair.find(({ answer }) => answer === 'locked') ?? holder
    expect(await holder.nextLine()).toBe('heard of a second launch')
  }
})

async function launch(folder: string) {
  const program = `
    import { takeInstanceLock } from ${JSON.stringify(path.join(import.meta.dirname, 'instance-lock.ts'))}
    const say = (text) => process.stdout.write(text + '\\n')
    const lock = await takeInstanceLock(${JSON.stringify(folder)}, false, () => say('heard of a second launch'))
    say(lock ? 'locked' : 'told the first')
    globalThis.held = lock
  `
  const child = spawn(process.execPath, ['--input-type=module', '--eval', program], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  onTestFinished(() => void child.kill('SIGKILL'))
  const lines = createInterface(child.stdout)[Symbol.asyncIterator]()
  const nextLine = async () => (await lines.next()).value
  return { process: child, answer: await nextLine(), nextLine }
}

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:net'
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

test('a process that makes room is waited for', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  expect((await launch(folder, true)).answer).toBe('locked')
  expect((await launch(folder)).answer).toBe('locked')
  expect((await launch(folder)).answer).toBe('told the first')
})

test('a process of an earlier version, which hears but never answers, is told once', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  const address = path.join(folder, 'instance.sock')
  await launch(folder)
  rmSync(address)
  let notices = 0
  const earlier = createServer((notice) => {
    notices++
    notice.end()
  }).listen(address)
  onTestFinished(() => {
    earlier.close()
    rmSync(folder, { recursive: true })
  })
  expect((await launch(folder)).answer).toBe('told the first')
  expect(notices).toBe(1)
})

async function launch(folder: string, makesRoom = false) {
  const program = `
    import { takeInstanceLock } from ${JSON.stringify(path.join(import.meta.dirname, 'instance-lock.ts'))}
    const say = (text) => process.stdout.write(text + '\\n')
    const lock = await takeInstanceLock(${JSON.stringify(folder)}, false, () => {
      say('heard of a second launch')
      if (${makesRoom}) setTimeout(() => process.exit(), 100)
      return ${makesRoom}
    })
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

import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { beforeEach, expect, onTestFinished, test } from 'vitest'

let folder: string
const lines = () => readFileSync(path.join(folder, 'log'), 'utf8').trim().split('\n')

beforeEach(() => {
  folder = mkdtempSync(path.join(tmpdir(), 'tolvane '))
  writeFileSync(path.join(folder, 'log'), '')
  return () => rmSync(folder, { recursive: true })
})

/** Starts a program that has `lifecycle`, writes lines with `say`, and knows whether it `isRestarted`. */
function launch(script: string, ...args: string[]) {
  const program = path.join(folder, 'program.ts')
  const log = JSON.stringify(path.join(folder, 'log'))
  writeFileSync(
    program,
    `
    import { appendFileSync, readFileSync } from 'node:fs'
    import { setTimeout } from 'node:timers/promises'
    import { ProcessLifecycle } from ${JSON.stringify(path.join(import.meta.dirname, 'lifecycle.ts'))}
    const say = (line) => appendFileSync(${log}, line + '\\n')
    const isRestarted = readFileSync(${log}, 'utf8') !== ''
    const lifecycle = new ProcessLifecycle(() => ${JSON.stringify(folder)}, async () => {
      say('windows closed')
      throw new Error('The display is gone.')
    })
    ${script}`,
  )
  const application = spawn(process.execPath, [program, ...args], { stdio: 'ignore' })
  onTestFinished(() => void application.kill('SIGKILL'))
  return application
}

test('a refused quit changes nothing; an accepted one closes all in order and starts again', async () => {
  const application = launch(
    `
    const hasLock = await lifecycle.takeInstanceLock({ isOutdated: () => false, comeForward() {} })
    const answers = [isRestarted, true]
    lifecycle.onQuitRequested(() => {
      say('asked')
      return answers.shift()
    })
    lifecycle.onQuit(async () => {
      await setTimeout(20)
      say('first step')
      throw new Error('It failed.')
    })
    lifecycle.onQuit(() => say('second step'))
    say('started with ' + process.argv.slice(2) + (hasLock ? ', locked' : ''))
    if (isRestarted) lifecycle.quit()
    else lifecycle.relaunch()`,
    '--hidden',
    '--other',
  )
  await expect.poll(lines).toEqual(['started with --hidden,--other, locked'])
  application.kill('SIGHUP')
  await expect.poll(() => lines().at(-1)).toBe('asked')
  application.kill('SIGINT')
  expect(await once(application, 'exit')).toEqual([0, null])

  const quit = ['asked', 'windows closed', 'first step', 'second step']
  const expected = ['started with --hidden,--other, locked', 'asked', ...quit, 'started with --other, locked', ...quit]
  await expect.poll(lines).toEqual(expected)
})

test('an installer runs when all is closed, and the application after it, even if it failed', async () => {
  const installer = path.join(folder, 'installer')
  writeFileSync(installer, `#!/bin/sh\necho installed >> "${folder}/log"\nexit 1\n`, { mode: 0o700 })
  launch(`
    say('started')
    if (!isRestarted) lifecycle.install(${JSON.stringify(installer)})`)
  await expect.poll(lines).toEqual(['started', 'windows closed', 'installed', 'started'])
})

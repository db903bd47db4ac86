import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

test('a refused quit changes nothing; an accepted one closes all in order and starts again', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const log = path.join(folder, 'log')
  const lines = () => readFileSync(log, 'utf8').trim().split('\n')
  writeFileSync(log, '')
  const program = path.join(folder, 'program.ts')
  writeFileSync(
    program,
    `
    import { appendFileSync, readFileSync } from 'node:fs'
    import { setTimeout } from 'node:timers/promises'
    import { ProcessLifecycle } from ${JSON.stringify(path.join(import.meta.dirname, 'lifecycle.ts'))}
    const say = (line) => appendFileSync(${JSON.stringify(log)}, line + '\\n')
    const isRestarted = readFileSync(${JSON.stringify(log)}, 'utf8') !== ''

    const lifecycle = new ProcessLifecycle(() => ${JSON.stringify(folder)}, async () => {
      say('windows closed')
      throw new Error('The display is gone.')
    })
    const hasLock = await lifecycle.takeInstanceLock(() => {})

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
    else lifecycle.relaunch()
  `,
  )
  const application = spawn(process.execPath, [program, '--hidden', '--other'], { stdio: 'ignore' })
  onTestFinished(() => void application.kill('SIGKILL'))
  await expect.poll(lines).toEqual(['started with --hidden,--other, locked'])
  application.kill('SIGHUP')
  await expect.poll(() => lines().at(-1)).toBe('asked')
  application.kill('SIGINT')
  expect(await once(application, 'exit')).toEqual([0, null])

  const quit = ['asked', 'windows closed', 'first step', 'second step']
  const expected = ['started with --hidden,--other, locked', 'asked', ...quit, 'started with --other, locked', ...quit]
  await expect.poll(lines).toEqual(expected)
})

import { once } from 'node:events'
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { engineProcess, processEnded } from '@tolvane/testkit/engine-process.ts'
import { afterAll, expect, test } from 'vitest'
import { launchBuilt } from './checking/testing/launch-built.ts'

const home = mkdtempSync(path.join(tmpdir(), 'tolvane-home-'))
afterAll(() => rmSync(home, { recursive: true, maxRetries: 20, retryDelay: 100 }))

const launch = (environment: NodeJS.ProcessEnv) => launchBuilt({ HOME: home, ...environment })

test('the smoke mode shows each view and leaves nothing behind', async () => {
  const app = launch({ TOLVANE_SMOKE: 'mail, tasks' })
  const [output, [code]] = await Promise.all([text(app.stdout), once(app, 'exit')])
  expect(output).toMatch(/^\[smoke\] ok {3}tasks {5}mounted=true chrome=true chars=\d+ h1="Tasks"$/m)
  expect(output).toContain('[smoke] all 2 views rendered')
  expect(code).toBe(0)
  const profile = path.dirname(path.dirname(/writing to (.*)/.exec(output)?.[1] ?? ''))
  expect(profile).toContain('-test-')
  await expect.poll(() => existsSync(profile)).toBe(false)
  expect(existsSync(path.join(home, '.config'))).toBe(false)
})

test('the capture mode takes its steps and a picture', async () => {
  const picture = path.join(home, 'tasks.png')
  const app = launch({ TOLVANE_CAPTURE: picture, TOLVANE_CAPTURE_KEYS: 'click:text=Tasks; click:text=Nowhere' })
  const [output, [code]] = await Promise.all([text(app.stdout), once(app, 'exit')])
  expect(output).toContain(`[capture] wrote ${picture}`)
  expect(readFileSync(picture).subarray(1, 4).toString()).toBe('PNG')
  expect(code).toBe(0)
})

test('a second launch ends at once, and a quit ends everything', async () => {
  const profile = path.join(home, 'profile')
  const first = launch({ TOLVANE_TEST_USER_DATA: profile })
  await once(first.stdout, 'data')
  const second = launch({ TOLVANE_TEST_USER_DATA: profile })
  expect(await once(second, 'exit')).toEqual([0, null])
  expect(first.exitCode).toBeNull()

  await expect.poll(() => engineProcess(path.join(profile, 'session'))).not.toBeNull()
  const engine = engineProcess(path.join(profile, 'session')) ?? 0
  first.kill()
  expect(await once(first, 'exit')).toEqual([0, null])
  await processEnded(engine)
})

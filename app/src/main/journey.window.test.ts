import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, expect, test } from 'vitest'
import {
  STATEFUL_SMOKE_ENV,
  STATEFUL_SMOKE_PHASE_ENV,
  STATEFUL_SMOKE_PROFILE_PREFIX,
  type StatefulSmokePhase,
} from './checking/journey/opt-in.ts'
import { TEST_USER_DATA_ENV } from './checking/test-profile.ts'
import { launchBuilt } from './checking/testing/launch-built.ts'

const profile = mkdtempSync(path.join(tmpdir(), STATEFUL_SMOKE_PROFILE_PREFIX))
afterAll(() => rmSync(profile, { recursive: true, maxRetries: 20, retryDelay: 100 }))

/** The journey ends by itself and then names the step that failed, which this limit couldn't. */
const LIMIT_MS = 600_000

async function travel(phase: StatefulSmokePhase) {
  const app = launchBuilt({
    HOME: profile,
    [TEST_USER_DATA_ENV]: profile,
    [STATEFUL_SMOKE_ENV]: '1',
    [STATEFUL_SMOKE_PHASE_ENV]: phase,
  })
  const [output, problems, [code]] = await Promise.all([text(app.stdout), text(app.stderr), once(app, 'exit')])
  expect(output + problems).toContain(`[stateful-smoke] phase ${phase} passed`)
  expect(code).toBe(0)
}

test('what a user did is still there after a restart', { timeout: LIMIT_MS }, async () => {
  await travel('exercise')
  await travel('verify')
})

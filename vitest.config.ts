import { availableParallelism } from 'node:os'
import { defineConfig } from 'vitest/config'
import type { Reporter } from 'vitest/node'
import { TEST_LIMIT_MS, WAIT_LIMIT_MS } from './packages/testkit/src/time-limits.ts'

/** The last line, alone: "12 passed, 0 failed". CI reads it. */
const closingLine: Reporter = {
  onTestRunEnd(modules, unhandledErrors) {
    const tests = modules.flatMap((module) => [...module.children.allTests()])
    const count = (state: string) => tests.filter((test) => test.result().state === state).length
    const broken = modules.filter((module) => module.errors().length > 0).length // ended before their tests ran
    console.log(`${count('passed')} passed, ${count('failed') + broken + unhandledErrors.length} failed`)
  },
}

const apart = ['**/*.window.test.*', '**/*.zone.test.ts']

export default defineConfig({
  test: {
    reporters: ['default', closingLine],
    silent: 'passed-only',
    testTimeout: TEST_LIMIT_MS,
    hookTimeout: TEST_LIMIT_MS,
    expect: { poll: { timeout: WAIT_LIMIT_MS } },
    env: { CODEX_HOME: '/nobody' }, // the agents would put the tests' mail to the Codex that is signed in here
    projects: [
      {
        extends: true,
        test: {
          name: 'background',
          include: ['packages/**/*.test.ts', 'app/src/{main,preload,shared}/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: apart,
          pool: 'threads', // half the time of processes
        },
      },
      {
        // A process of its own for each file: only there does setting TZ change the time zone.
        extends: true,
        test: { name: 'time zones', include: ['{packages,app}/**/*.zone.test.ts'], pool: 'forks' },
      },
      {
        extends: true,
        test: {
          name: 'screens',
          include: ['app/src/renderer/**/*.test.{ts,tsx}'],
          exclude: apart,
          environment: 'jsdom',
          setupFiles: 'packages/testkit/src/page/simulated-page.ts',
          globals: true,
        },
      },
      {
        // Real windows. Several browsers at once would only wait for each other.
        extends: true,
        test: {
          name: 'windows',
          include: ['{packages,app}/**/*.window.test.{ts,tsx}'],
          globalSetup: 'scripts/test-build.ts',
          setupFiles: 'packages/testkit/src/end-at-failure.ts',
          maxWorkers: Math.min(3, availableParallelism()),
          sequence: { groupOrder: 1 }, // after the quick ones
        },
      },
    ],
  },
})

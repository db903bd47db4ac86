/*
 * Builds the probe, then starts it as a child process round after round and turns its reports into
 * figures. startOnce covers one life of the application, from the fork to the end of its engine;
 * withProfile lends it a data folder, and medians joins the rounds. An empty profile is made anew
 * for each round, while the full one is filled once and used for all of them.
 */
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { engineProcess, processEnded } from '@tolvane/testkit/engine-process.ts'
import { createBuilder } from 'vite'
import { type Figure, type Group, median } from './figures.ts'
import { fillProfile } from './full-profile.ts'
import { memoryBelow, memoryOf } from './memory.ts'
import type { Report } from './start-probe.ts'

const ROUNDS = 7
const MESSAGES = 100_000
const SOURCE = path.join(import.meta.dirname, 'start-probe.ts')
/** Beside the built application, whose screens and bridge it uses. */
const BUILT = path.join(import.meta.dirname, '../app/dist/probe')
/** With them the application also opens its mailbox and begins to sync. */
const CLIENT_IDS = {
  TOLVANE_MS_CLIENT_ID: '11111111-2222-3333-4444-555555555555',
  TOLVANE_MS_TENANT_ID: 'organizations',
}

export default {
  title: 'Start, and one window',
  async measure() {
    await buildProbe()
    const first = await medians(() => withProfile(startOnce))
    const full = await withProfile((profile) => {
      fillProfile(profile, MESSAGES)
      return medians(() => startOnce(profile))
    })
    // Only the first two figures, the drawn window and the first bridge call, are kept for the
    // full profile, with a limit of 2000 ms in place of their own.
    const ofFull = full.slice(0, 2).map((figure) => ({
      ...figure,
      name: `${figure.name}, ${MESSAGES.toLocaleString('en')} messages`,
      limit: 2000,
    }))
    return [...first, ...ofFull]
  },
} satisfies Group

async function buildProbe(): Promise<void> {
  const background = { build: { outDir: BUILT, rolldownOptions: { input: SOURCE } } }
  const builder = await createBuilder({ environments: { background }, logLevel: 'warn' })
  await builder.build(builder.environments.background)
}

/**
 * Figures are matched by their place, so each round has to return the same ones in the same order.
 * Names, units and limits come from the first round, and the values are medians over all seven.
 */
async function medians(measure: () => Promise<readonly Figure[]>): Promise<Figure[]> {
  const rounds: (readonly Figure[])[] = []
  while (rounds.length < ROUNDS) rounds.push(await measure())
  const [first = []] = rounds
  return first.map((figure, place) => ({ ...figure, value: median(rounds.map((round) => round[place]?.value ?? 0)) }))
}

async function withProfile<Result>(use: (profile: string) => Promise<Result>): Promise<Result> {
  const profile = mkdtempSync(path.join(tmpdir(), 'tolvane-bench-'))
  try {
    return await use(profile)
  } finally {
    rmSync(profile, { recursive: true, maxRetries: 5, retryDelay: 100 })
  }
}

async function startOnce(profile: string): Promise<Figure[]> {
  // Taken before the fork, so the start of the process itself counts. The probe reports times
  // since the epoch, which can be subtracted across the two processes.
  const startedAt = Date.now()
  const app = fork(path.join(BUILT, 'start-probe.js'), {
    env: { ...process.env, ...CLIENT_IDS, TOLVANE_TEST_USER_DATA: profile },
    stdio: 'ignore',
  })
  const ended = once(app, 'exit')
  // Without this a probe that fails at its start would leave the bench waiting for a message for
  // ever. It rejects after a normal end too, but the race has already been settled by then and
  // ignores it.
  const tooEarly = ended.then(([code]) => Promise.reject(new Error(`The application ended early, with ${code}.`)))
  const [report]: Report[] = await Promise.race([once(app, 'message'), tooEarly])
  const figures = [
    { name: 'start to first drawn window', value: report.drawnAt - startedAt, unit: 'ms', limit: 1500 },
    { name: 'start to first bridge call', value: report.answeredAt - startedAt, unit: 'ms', limit: 900 },
    { name: 'a bridge call', value: report.callMs, unit: 'ms', limit: 1 },
    ...(process.platform === 'linux' ? memoryFigures(app.pid ?? 0) : []),
  ]
  // The engine is looked up while the application still runs. Waiting for both to end keeps the
  // next round, or the removal of the profile, from meeting a process that still uses the folder.
  const engine = engineProcess(path.join(profile, 'session'))
  app.send('end')
  await ended
  if (engine) await processEnded(engine)
  return figures
}

function memoryFigures(pid: number): Figure[] {
  return [
    { name: 'memory of the process', value: memoryOf(pid), unit: 'MB' },
    { name: 'memory of the engine with its window', value: memoryBelow(pid), unit: 'MB' },
  ]
}

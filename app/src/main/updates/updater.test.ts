/*
 * Tests the updater and the schedule of its checks against a client that settles nothing by
 * itself. A call to the updater leaves an open promise in the client's lists, and the test settles
 * it, reports progress on it or lets the fake clock run past it. That makes late and crossed
 * events possible, such as a report after a cancel or a rejection from an install already given
 * up. The expected states are compared with `toEqual`, which passes over keys that are undefined,
 * so measurements left out need no mention.
 */
import type { DownloadOptions, Release, UpdateClient } from '@tolvane/desktop/desktop.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { beforeEach, expect, test } from 'vitest'
import type { UpdateState } from '#shared/views/updates.ts'
import { MAIN_WINDOW } from '../windows/window-kinds.ts'
import { scheduleUpdateChecks } from './schedule-update-checks.ts'
import { Updater } from './updater.ts'

const MINUTE_MS = 60_000

/** Does nothing by itself: a test says when something comes of what was asked, also when it is too late. */
class ScriptedClient implements UpdateClient {
  readonly checks: PromiseWithResolvers<Release | null>[] = []
  /**
   * The options are kept beside the promise, so that a test can still report progress on a
   * download that is over or check its signal.
   */
  readonly downloads: (PromiseWithResolvers<void> & DownloadOptions)[] = []
  readonly installs: (PromiseWithResolvers<void> & { signal: AbortSignal })[] = []

  check() {
    const check = Promise.withResolvers<Release | null>()
    this.checks.push(check)
    return check.promise
  }

  download(options: DownloadOptions) {
    const download = { ...Promise.withResolvers<void>(), ...options }
    this.downloads.push(download)
    return download.promise
  }

  install(signal: AbortSignal) {
    const install = { ...Promise.withResolvers<void>(), signal }
    this.installs.push(install)
    return install.promise
  }
}

let clock: FakeClock
let client: ScriptedClient
let desktop: FakeDesktop
let updater: Updater

beforeEach(() => {
  clock = new FakeClock()
  client = new ScriptedClient()
  // Without `isPackaged` a check would end as unsupported before it reached the client.
  desktop = Object.assign(new FakeDesktop('/nowhere'), { isPackaged: true, updates: client })
  updater = new Updater({ desktop, clock })
})

const RELEASE = { version: '0.3.0', name: 'Calmer', notes: 'Less to see.' }
const PREVIEW = { version: '0.3.0', release: { title: 'Calmer', notes: 'Less to see.' } }

/**
 * The updater calls the client before its first await, so the check is already in the list on the
 * next line.
 */
async function offer(): Promise<void> {
  const checked = updater.checkForUpdate()
  client.checks.at(-1)?.resolve(RELEASE)
  await checked
}

async function getReady(): Promise<void> {
  await offer()
  const downloaded = updater.downloadUpdate()
  client.downloads.at(-1)?.resolve()
  await downloaded
}

/**
 * Speaks for the latest download. With a total of 100 the percent serves as the bytes too, unless
 * `measured` says otherwise.
 */
const report = (percent: number, measured = {}) =>
  client.downloads.at(-1)?.onProgress({ percent, transferred: percent, total: 100, bytesPerSecond: 10, ...measured })

test('an update goes from its offer to its installer, each step when the user asks for it', async () => {
  const states: UpdateState[] = []
  updater.onUpdateState((state) => states.push(state))
  await offer()
  expect(await updater.checkForUpdate()).toEqual({ phase: 'available', ...PREVIEW })
  const downloaded = updater.downloadUpdate()
  expect(await updater.downloadUpdate()).toEqual({ phase: 'downloading', ...PREVIEW, percent: 0 })
  report(42)
  expect(() => updater.installUpdate()).toThrow('not ready')
  client.downloads[0]?.resolve()
  expect(await downloaded).toEqual({ phase: 'ready', ...PREVIEW })
  // The download is over, so this report must not bring back the downloading phase.
  report(95)
  updater.installUpdate()
  updater.installUpdate()
  // The client is called through `setImmediate`, after the state has been told.
  await expect.poll(() => client.installs).toHaveLength(1)
  expect(states).toEqual([
    { phase: 'checking' },
    { phase: 'available', ...PREVIEW },
    { phase: 'downloading', ...PREVIEW, percent: 0 },
    { phase: 'downloading', ...PREVIEW, percent: 42, transferred: 42, total: 100, bytesPerSecond: 10 },
    { phase: 'ready', ...PREVIEW },
    { phase: 'ready', ...PREVIEW, installing: true },
  ])
  expect([client.checks.length, client.downloads.length]).toEqual([1, 1])
})

test.each([
  [null, { phase: 'current' }],
  [new Error('The server is away.'), { phase: 'error', message: 'The server is away.' }],
  [new Error('ENOENT: resources/app-update.yml'), { phase: 'unsupported' }],
])('a check that ends with %s', async (end, state) => {
  const checked = updater.checkForUpdate()
  if (end) client.checks[0]?.reject(end)
  else client.checks[0]?.resolve(end)
  // An error that names app-update.yml is no failure to show: it means that this copy can't be
  // updated.
  expect(await checked).toEqual(state)
})

test('the sources never ask the feed', async () => {
  const sources = new Updater({ desktop: Object.assign(desktop, { isPackaged: false }), clock })
  expect(await sources.checkForUpdate()).toEqual({ phase: 'unsupported' })
  expect(client.checks).toEqual([])
})

test('a failed download says why, and can’t be installed', async () => {
  await offer()
  const downloaded = updater.downloadUpdate()
  client.downloads[0]?.reject(new Error('The disk is full.'))
  expect(await downloaded).toEqual({ phase: 'error', message: 'The disk is full.' })
  expect(() => updater.installUpdate()).toThrow('not ready')
})

test('what can’t be measured is left out, and a download that stands still says so', async () => {
  await offer()
  void updater.downloadUpdate()
  report(12.5)
  // A percent that is no number falls back to the last one, 12.5. The other three are dropped, as
  // negative or not finite.
  report(Number.NaN, { transferred: -1, total: Number.POSITIVE_INFINITY, bytesPerSecond: Number.NaN })
  expect(updater.updateState()).toEqual({ phase: 'downloading', ...PREVIEW, percent: 12.5 })
  for (const percent of [20, 30, 40]) {
    await clock.advance(1000)
    report(percent)
  }
  // Four samples over three seconds are enough: 60 bytes at 10 per second.
  expect(updater.updateState()).toMatchObject({ secondsRemaining: 6 })
  // No report arrives, so no state is pushed. The stall is worked out when the state is read, and
  // the rate and the time left are taken out of it.
  await clock.advance(30_000)
  const standing = { phase: 'downloading', ...PREVIEW, percent: 40, transferred: 40, total: 100, stalled: true }
  expect(updater.updateState()).toEqual(standing)
  // Measuring begins anew after the stall, and one sample gives no time left.
  report(50)
  expect(updater.updateState()).toEqual({
    phase: 'downloading',
    ...PREVIEW,
    percent: 50,
    transferred: 50,
    total: 100,
    bytesPerSecond: 10,
  })
})

test.each([
  ['fails', () => client.downloads[0]?.reject(new Error('aborted'))],
  ['has just finished', () => client.downloads[0]?.resolve()],
])('a cancelled download that %s is offered again, but only when it has ended', async (_end, end) => {
  await offer()
  const downloaded = updater.downloadUpdate()
  const cancelled = updater.cancelUpdateDownload()
  expect(client.downloads[0]?.signal.aborted).toBe(true)
  // Dropped, since the signal has been aborted: the percent stays at 0 below.
  report(99)
  const stopping = { phase: 'downloading', ...PREVIEW, percent: 0, cancelling: true }
  // The old transfer is still ending, so no second one may begin beside it.
  expect(await updater.downloadUpdate()).toEqual(stopping)
  end()
  // Both calls wait for the same end. Even a download that finished counts as cancelled once it
  // was aborted.
  const again = { phase: 'available', ...PREVIEW, cancelled: true }
  expect([await downloaded, await cancelled]).toEqual([again, again])

  void updater.downloadUpdate()
  // A report from the first download, which must not move the second.
  client.downloads[0]?.onProgress({ percent: 70, transferred: 70, total: 100, bytesPerSecond: 1 })
  expect(updater.updateState()).toMatchObject({ phase: 'downloading', percent: 0 })
  report(10)
  expect(updater.updateState()).toMatchObject({ percent: 10 })
})

test('a failed install is told once, can be tried again, and has no say in the next try', async () => {
  await getReady()
  let failures = 0
  updater.installUpdate(() => failures++)
  await expect.poll(() => client.installs).toHaveLength(1)
  // The installer has neither failed nor ended the process in its 30 seconds, so the watch gives
  // this try up.
  await clock.advance(30_000)
  expect(updater.updateState()).toMatchObject({ installError: expect.stringContaining('still open') })
  expect(client.installs[0]?.signal.aborted).toBe(true)

  updater.installUpdate()
  // This try was already given up, so its rejection may neither change the state of the second nor
  // call `onFailure` again.
  client.installs[0]?.reject(new Error('Too late.'))
  await expect.poll(() => client.installs).toHaveLength(2)
  expect(updater.updateState()).toEqual({ phase: 'ready', ...PREVIEW, installing: true })
  client.installs[1]?.reject(new Error('The installer is damaged.'))
  const failed = { phase: 'ready', ...PREVIEW, installing: false, installError: 'The installer is damaged.' }
  await expect.poll(() => updater.updateState()).toEqual(failed)
  // The failure has stopped the watch of the second try, or its message would now be replaced by
  // the one about the application being open.
  await clock.advance(30_000)
  expect(updater.updateState()).toEqual(failed)
  expect(failures).toBe(1)
})

test('it looks for updates soon after the start, every hour, and when the user comes back', async () => {
  // A check left open would keep the phase at checking, and later checks would return without
  // asking the client.
  const answer = async () => {
    client.checks.at(-1)?.resolve(null)
  }
  scheduleUpdateChecks(updater, { desktop, clock })
  const window = desktop.windows.open(MAIN_WINDOW, {})
  await clock.advance(29_999, answer)
  expect(client.checks).toHaveLength(0)
  await clock.advance(1, answer)
  expect(client.checks).toHaveLength(1)
  // One millisecond short of the 15 minutes that must lie between the last check and one begun by
  // a focus.
  await clock.advance(15 * MINUTE_MS - 1, answer)
  window.focus()
  expect(client.checks).toHaveLength(1)
  await clock.advance(1, answer)
  window.focus()
  expect(client.checks).toHaveLength(2)
  await answer()
  // Now 60 minutes after the start: 0.5 + 15 + 44.5. The hourly check runs, as the last one is
  // more than 15 minutes old.
  await clock.advance(44.5 * MINUTE_MS, answer)
  expect(client.checks).toHaveLength(3)
  await desktop.lifecycle.quit()
  // Hours that pass after the quit begin no further check.
  await clock.advance(120 * MINUTE_MS, answer)
  expect(client.checks).toHaveLength(3)
})

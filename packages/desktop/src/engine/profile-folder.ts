import { mkdirSync, readFileSync, readlinkSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { setTimeout } from 'node:timers/promises'
import type { WindowKind } from '../desktop.ts'
import { startAddress } from './start-address.ts'

/** Before every start of the engine: what it must find in its own folder, and what it must not. */
export async function prepareProfile(folder: string, kinds: readonly WindowKind[]): Promise<void> {
  mkdirSync(path.join(folder, 'Default'), { recursive: true, mode: 0o700 })
  await formerEngineHasEnded(folder)
  // Left by a crash under another host name, these would block the start with a question.
  for (const name of ['SingletonLock', 'SingletonCookie', 'SingletonSocket'])
    rmSync(path.join(folder, name), { force: true })
  blockFolder(path.join(folder, 'Default/Sessions')) // text typed into fields
  for (const name of ['new', 'reports']) blockFolder(path.join(dumpFolder(folder), name)) // the memory of a crashed page
  writePreferences(path.join(folder, 'Default/Preferences'), kinds)
}

/** Where the engine would write the memory of a crashed page, if it could. */
export function dumpFolder(profile: string): string {
  return path.join(profile, 'Crashes')
}

/** The engine keeps mail in the clear in some folders. With an empty file in its place it does without. */
function blockFolder(folder: string): void {
  if (statSync(folder, { throwIfNoEntry: false })?.isFile()) return
  rmSync(folder, { recursive: true, force: true })
  mkdirSync(path.dirname(folder), { recursive: true })
  writeFileSync(folder, '')
}

/** One that is still ending, after a restart of the application, would take the new engine's windows over. */
async function formerEngineHasEnded(folder: string): Promise<void> {
  for (let waitedMs = 0; waitedMs < 5000 && formerEngineRuns(folder); waitedMs += 50) await setTimeout(50)
}

function formerEngineRuns(folder: string): boolean {
  try {
    const owner = readlinkSync(path.join(folder, 'SingletonLock')) // "host-1234"
    const processId = owner.slice(owner.lastIndexOf('-') + 1)
    return readFileSync(`/proc/${processId}/cmdline`, 'utf8').includes(folder) // the number may be another's by now
  } catch {
    return false
  }
}

interface Preferences {
  browser?: { app_window_placement?: Record<string, unknown> }
}

/** The user's own size and place of each kind of window stand in the same file, and stay. */
function writePreferences(file: string, kinds: readonly WindowKind[]): void {
  const before = readPreferences(file)
  const placements = Object.fromEntries(
    kinds.map((kind) => [`_${new URL(startAddress(kind)).pathname}`, firstPlace(kind)]),
  )
  const after = {
    ...before,
    browser: { ...before.browser, app_window_placement: { ...placements, ...before.browser?.app_window_placement } },
    // What the user typed would be offered again, and so be kept.
    credentials_enable_service: false,
    autofill: { profile_enabled: false, credit_card_enabled: false },
    translate: { enabled: false },
  }
  writeFileSync(file, JSON.stringify(after))
}

function readPreferences(file: string): Preferences {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return {} // a first start, or a file that was cut off
  }
}

function firstPlace({ size }: WindowKind): object {
  const [left, top] = [60, 40]
  const screen = { work_area_left: 0, work_area_top: 0, work_area_right: 1920, work_area_bottom: 1080 }
  return { left, top, right: left + size.width, bottom: top + size.height, maximized: false, ...screen }
}

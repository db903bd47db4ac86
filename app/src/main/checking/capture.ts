import { writeFile } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import type { AppWindow, PageControl } from '@tolvane/desktop/desktop.ts'
import { drag, openContextMenu, type Place, scrollTo } from './page-scripts.ts'

/** Drives the window through the script, then writes its picture. A harness looks for the file: nothing here throws. */
export async function captureWindow(window: AppWindow, file: string, script: string): Promise<void> {
  await driveCapture(window, script).catch((error) => console.error('[capture] driving failed:', error))
  try {
    await writeFile(file, await window.page.capture())
    console.log(`[capture] wrote ${file}`)
  } catch (error) {
    console.error('[capture] failed:', error)
  }
}

/** Takes the steps between the semicolons, one after the other. `docs/checking.md` lists them. */
export async function driveCapture({ page }: AppWindow, script: string): Promise<void> {
  const steps = script.split(';').map((step) => step.trim())
  await pause(900)
  for (const step of steps.filter(Boolean)) {
    const name = Object.keys(STEPS).find((prefix) => step.startsWith(prefix))
    if (name) await STEPS[name]?.(page, step.slice(name.length))
    else await pressChord(page, step)
  }
}

const STEPS: Record<string, (page: PageControl, argument: string) => Promise<unknown>> = {
  'wait:': (_page, ms) => pause(Number(ms) || 100),
  'hover:': hover,
  'type:': type,
  'scroll:': scroll,
  'drag:': dragOver,
  'rightclick:': rightClick,
  'click:': click,
}

async function hover(page: PageControl, target: string): Promise<void> {
  const place = await placeOf(page, target)
  if (!place) return warn(`no element matched ${target}, skipping hover`)
  await page.moveMouse(place.x, place.y)
  await pause(250)
}

async function type(page: PageControl, text: string): Promise<void> {
  for (const character of text) {
    await page.typeText(character)
    await pause(12)
  }
  await pause(300)
}

async function scroll(page: PageControl, target: string): Promise<void> {
  if (!(await placeOf(page, target))) warn(`no element matched ${target}, skipping scroll`)
  await pause(200)
}

async function dragOver(page: PageControl, selectors: string): Promise<void> {
  const [from = '', to = ''] = selectors.split('|').map((selector) => selector.trim())
  if (!(await page.evaluate(drag(from, to)))) warn(`drag ${from} -> ${to} matched nothing, skipped`)
  await pause(250)
}

async function rightClick(page: PageControl, target: string): Promise<void> {
  const place = await placeOf(page, target)
  if (!place) return warn(`no element matched ${target}, skipping rightclick`)
  if (!(await page.evaluate(openContextMenu(target, place)))) warn(`${target} vanished before the rightclick`)
  await pause(300)
}

async function click(page: PageControl, target: string): Promise<void> {
  const place = await placeOf(page, target)
  if (!place?.isInWindow) return warn(`no element matched ${target}, skipping click`)
  await page.clickMouse(place.x, place.y)
  await pause(150)
}

async function pressChord(page: PageControl, chord: string): Promise<void> {
  const modifiers = chord.split('+')
  const key = modifiers.pop() ?? ''
  await page.pressKey(key, modifiers)
  await pause(150)
}

async function placeOf(page: PageControl, target: string): Promise<Place | null> {
  return (await page.evaluate(scrollTo(target))) as Place | null // our own script gives nothing else
}

function warn(text: string): void {
  console.warn(`[capture] ${text}`)
}

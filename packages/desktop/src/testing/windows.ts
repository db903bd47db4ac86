import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { build, type Rolldown } from 'vite'
import { findBrowser } from '../browser.ts'
import type { BridgeCall, WindowKind } from '../desktop.ts'
import { createWindows, type WindowSystem, type WindowsOptions } from '../windows.ts'

export const MAIN: WindowKind = {
  name: 'main',
  title: 'Main window',
  size: { width: 1000, height: 700 },
  leastSize: { width: 500, height: 400 },
}
export const SMALL: WindowKind = { ...MAIN, name: 'small', title: 'Small window', size: { width: 600, height: 500 } }

export interface TestWindows extends WindowSystem {
  readonly folder: string
  readonly calls: BridgeCall[]
  readonly links: string[]
  /** Closes all windows and removes the folder. */
  end(): Promise<void>
}

/**
 * Real windows that show `html` and run `script`. Their bridge is `app`, see `page/testing/bridge.ts`: each call is
 * remembered, and answered with its first argument.
 */
export async function openTestWindows(
  html: string,
  script = '',
  options: Partial<WindowsOptions> = {},
): Promise<TestWindows> {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-windows-'))
  const pages = path.join(folder, 'pages')
  mkdirSync(pages)
  writeFileSync(
    path.join(pages, 'index.html'),
    `<!doctype html><title>Test</title><link rel=icon href=data:,>${html}<script src="/page.js"></script>`,
  )
  writeFileSync(path.join(pages, 'page.js'), script)
  const calls: BridgeCall[] = []
  const links: string[] = []
  const system = createWindows({
    browser: findBrowser() ?? '',
    offScreen: true,
    kinds: [MAIN, SMALL],
    profile: () => path.join(folder, 'profile'),
    pages,
    bridgeScript: await pageScript('bridge.ts'),
    openLink: (url) => links.push(url),
    quit: () => {},
    ...options,
  })
  system.windows.answer((call) => {
    calls.push(call)
    return call.args[0]
  })
  const end = async () => {
    await system.closeAll()
    rmSync(folder, { recursive: true })
  }
  return { ...system, folder, calls, links, end }
}

const built = new Map<string, Promise<string>>()

/** A script for the page, from `page/testing`. */
export function pageScript(name: string): Promise<string> {
  const script = built.get(name) ?? buildPageScript(name)
  built.set(name, script)
  return script
}

async function buildPageScript(name: string): Promise<string> {
  const input = path.join(import.meta.dirname, '../page/testing', name)
  const rolldownOptions = { input, output: { format: 'iife' } } as const
  const result = await build({ configFile: false, logLevel: 'warn', build: { write: false, rolldownOptions } })
  return (result as Rolldown.RolldownOutput).output[0].code
}

import { spawn } from 'node:child_process'
import type { WindowKind } from '../desktop.ts'
import { Engine, type EventListener } from './engine.ts'
import { dumpFolder } from './profile-folder.ts'
import { startAddress } from './start-address.ts'

/** Makes windows dark from their first frame, and the system's dialogs with them. */
export const DARK = { GTK_THEME: 'Adwaita:dark' }

export interface EngineSetup {
  readonly browser: string
  readonly browserFlags: readonly string[]
  readonly offScreen: boolean
  readonly profile: string
  readonly kinds: readonly WindowKind[]
}

/** Starts the engine with a first window of that kind. */
export function startEngine(setup: EngineSetup, kind: WindowKind, onEvent: EventListener): Engine {
  return new Engine(setup.browser, engineFlags(setup, kind), engineEnvironment(setup), onEvent)
}

/** Said to the engine itself, this holds for all pages, frames and workers, also later ones. */
export async function shutPagesIn(engine: Engine): Promise<void> {
  await Promise.all([
    engine.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    engine.send('Browser.setDownloadBehavior', { behavior: 'deny' }),
    // Refuses all others without asking the user.
    engine.send('Browser.grantPermissions', { permissions: ['clipboardSanitizedWrite'] }),
    engine.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    }),
  ])
}

/**
 * One more window, from a second start that hands over to the running engine. Off screen the engine makes it itself, but
 * as a browser's window: Ctrl+N, Ctrl+T and Ctrl+W never reach its page.
 */
export function openAnother(engine: Engine, setup: EngineSetup, kind: WindowKind): void {
  const url = startAddress(kind)
  if (setup.offScreen) {
    engine.send('Target.createTarget', { url, newWindow: true, ...kind.size }).catch(() => {}) // asked again after its end
    return
  }
  const start = spawn(setup.browser, engineFlags(setup, kind), { stdio: 'ignore', env: engineEnvironment(setup) })
  start.on('error', () => {})
  engine.ended.then(() => start.kill()) // it would become an engine of its own, which obeys nobody
}

/** For an address that isn't for our windows: without our profile it is the user's own browser. */
export function openAsUser({ browser }: EngineSetup, address: string): void {
  if (!/^https?:$/.test(URL.parse(address)?.protocol ?? '')) return
  const start = spawn(browser, [address], { detached: true, stdio: 'ignore' })
  start.on('error', () => {})
  start.unref()
}

function engineFlags({ browserFlags, offScreen, profile }: EngineSetup, kind: WindowKind): string[] {
  return [
    ...browserFlags,
    `--user-data-dir=${profile}`,
    `--app=${startAddress(kind)}`,
    '--class=TolvaneMail',
    '--test-type', // no warning bar about the flags below
    '--no-first-run',
    '--no-default-browser-check',
    '--hide-crash-restore-bubble',
    '--password-store=basic',
    '--disable-sync',
    // On Windows the engine would else start itself anew, and the pipe would end.
    '--edge-skip-compat-layer-relaunch',
    '--do-not-de-elevate',
    '--disable-background-networking',
    '--disable-component-update',
    // With the last of these, a page that is loaded anew would lose what it still sends.
    '--disable-features=Translate,MediaRouter,OptimizationHints,RenderDocument',
    '--disable-site-isolation-trials', // there is one site; its first page comes 100 ms earlier
    '--disable-backgrounding-occluded-windows',
    '--host-resolver-rules=MAP * ~NOTFOUND', // no way out but the pipe
    '--webrtc-ip-handling-policy=disable_non_proxied_udp',
    ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []), // with it the engine refuses to run as root
    ...(offScreen ? ['--headless=new', `--window-size=${kind.size.width},${kind.size.height}`] : []),
  ]
}

function engineEnvironment({ profile }: EngineSetup): NodeJS.ProcessEnv {
  return { ...process.env, ...DARK, BREAKPAD_DUMP_LOCATION: dumpFolder(profile) }
}

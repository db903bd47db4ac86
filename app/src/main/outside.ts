import { readFileSync } from 'node:fs'
import { findPackageJSON } from 'node:module'
import path from 'node:path'
import { type Clock, systemClock } from '@tolvane/core/clock.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { openDesktop } from '@tolvane/desktop/open-desktop.ts'
import type { RegistryOptions } from '@tolvane/providers/model-routes.ts'
import { APP_NAME } from '#shared/product.ts'
import manifest from '../../package.json' with { type: 'json' }
import { WINDOW_KINDS } from './windows/window-kinds.ts'

/** Everything that leaves this process or waits for a person. Tests start the same application with fakes of it. */
export interface Outside {
  readonly desktop: Desktop
  /** The way to the mailboxes, to their sign-in and to the Jev service. */
  readonly fetch: typeof globalThis.fetch
  readonly clock: Clock
  /** What requests wait by that a mailbox wants later. Absent: the same clock. */
  readonly requestClock?: Clock
  /** Ways to a model, in place of the real ones. */
  readonly adapters?: RegistryOptions['adapters']
}

/**
 * The machine that the application runs on. `built` holds the three outputs of the build; this module is in one of them.
 */
export function openOutside(built = path.join(import.meta.dirname, '..')): Outside {
  const manifestFile = findPackageJSON(import.meta.url) ?? built
  const desktop = openDesktop({
    name: APP_NAME,
    version: manifest.version,
    appFolder: path.dirname(manifestFile),
    windowKinds: WINDOW_KINDS,
    pages: path.join(built, 'renderer'),
    bridgeScript: readFileSync(path.join(built, 'preload/index.js'), 'utf8'),
  })
  return { desktop, fetch: globalThis.fetch, clock: systemClock }
}

import { readFileSync } from 'node:fs'
import { findPackageJSON } from 'node:module'
import path from 'node:path'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { openDesktop } from '@tolvane/desktop/open-desktop.ts'
import { APP_NAME } from '#shared/product.ts'
import manifest from '../../package.json' with { type: 'json' }
import { WINDOW_KINDS } from './window-kinds.ts'

/** Everything that leaves this process or waits for a person. Tests start the same application with fakes of it. */
export interface Outside {
  readonly desktop: Desktop
}

/** The machine that the application runs on. */
export function openOutside(): Outside {
  const built = path.join(import.meta.dirname, '..') // this module runs from the build, beside the other two outputs
  const manifestFile = findPackageJSON(import.meta.url) ?? built
  const desktop = openDesktop({
    name: APP_NAME,
    version: manifest.version,
    appFolder: path.dirname(manifestFile),
    windowKinds: WINDOW_KINDS,
    pages: path.join(built, 'renderer'),
    bridgeScript: readFileSync(path.join(built, 'preload/index.js'), 'utf8'),
  })
  return { desktop }
}

import { existsSync, readFileSync } from 'node:fs'
import path from 'node:path'
import { parseRouting, type Routing } from '@tolvane/providers/routing.ts'
import type { Install } from './env-file.ts'

/** Which stages the routing files move to another route. A later file wins, stage by stage. */
export function loadRouting(install: Install): Partial<Routing> {
  const folders = install.isPackaged
    ? [install.path('resources'), install.path('userData')]
    : [path.join(process.cwd(), 'config'), path.join(process.cwd(), '../../config')]
  const files = folders.flatMap((folder) => [
    path.join(folder, 'routing.json'),
    path.join(folder, 'routing.local.json'),
  ])
  return Object.assign({}, ...files.filter(existsSync).map(readRouting))
}

function readRouting(file: string): Partial<Routing> {
  try {
    const routing = parseRouting(JSON.parse(readFileSync(file, 'utf8')))
    console.debug(`[config] routing from ${file}: ${JSON.stringify(routing)}`)
    return routing
  } catch (error) {
    console.warn(`[config] ignoring unreadable ${file}:`, error)
    return {}
  }
}

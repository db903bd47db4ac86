import { existsSync, renameSync } from 'node:fs'
import path from 'node:path'
import { DB_FILE_ENDINGS } from '@tolvane/core/db/store.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Desktop } from '@tolvane/desktop/desktop.ts'
import { DB_FILE } from '#shared/product.ts'
import { KEY_FILES, Secrets } from '../secrets/secrets.ts'
import { StagedRestore } from './staged-restore.ts'

interface Exchange {
  readonly staged: string
  readonly place: string
  /** What has to make room, by its name now and as a recovery copy. */
  readonly former: readonly { readonly live: string; readonly copy: string }[]
}

/**
 * Lets a staged restore take the place of the store, before anybody opens it. When that can't be done, the user learns why
 * and goes on with the former data.
 */
export function restoreAtStart(desktop: Desktop): void {
  try {
    applyPendingStoreRestore(desktop)
  } catch (error) {
    const reason = failureText(error)
    if (new StagedRestore(desktop.path('userData')).exists()) {
      // Neither store is whole, and a start would make a new one in their place.
      const state = 'A restore could be neither finished nor undone. Nothing is lost: the next start tries again.'
      throw new Error(`${reason}\n\n${state}`, { cause: error })
    }
    console.error('[backup] staged restore was not applied:', error)
    desktop.lifecycle.errorBox('Your backup was not restored', `${reason}\n\nThe data from before is still in use.`)
  }
}

/** Gives whether there was one. When it fails, all is as it was before, and nothing is staged any more. */
export function applyPendingStoreRestore(desktop: Desktop, now = new Date()): boolean {
  const folder = desktop.path('userData')
  const staged = new StagedRestore(folder)
  if (!staged.exists()) return false
  let exchanges: Exchange[] = []
  try {
    const { keyFileName, stamp } = staged.begin(now)
    const file = (name: string) => path.join(folder, name)
    const former = (names: readonly string[]) =>
      names.map((name) => ({ live: file(name), copy: file(`${name}.before-restore-${stamp}`) }))
    exchanges = [
      { staged: staged.db, place: file(DB_FILE), former: former(DB_FILE_ENDINGS.map((ending) => DB_FILE + ending)) },
      { staged: staged.key, place: file(keyFileName), former: former(KEY_FILES) },
    ]
    for (const exchange of exchanges) putInPlace(exchange)
    clearCredentials(desktop)
    staged.discard()
    console.log(`[backup] restored local data; previous files retained with .before-restore-${stamp}`)
    return true
  } catch (error) {
    for (const exchange of exchanges.toReversed()) putBack(exchange)
    staged.discard()
    throw error
  }
}

/*
 * Each step back is a step forward undone. So whenever the process ends, forward or back, the next one finds a state that it
 * can go on from: what is still staged has not taken its place yet.
 */

function putInPlace({ staged, place, former }: Exchange): void {
  if (existsSync(staged)) {
    for (const { live, copy } of former) if (existsSync(live)) renameSync(live, copy)
    renameSync(staged, place)
  } else if (!existsSync(place)) throw new Error('The staged restore is incomplete.')
}

function putBack({ staged, place, former }: Exchange): void {
  if (!existsSync(staged) && existsSync(place)) renameSync(place, staged)
  for (const { live, copy } of former.toReversed()) if (existsSync(copy) && !existsSync(live)) renameSync(copy, live)
}

/** They belong to the workspace that was replaced. The user connects these services again. */
function clearCredentials(desktop: Desktop): void {
  const secrets = new Secrets(desktop)
  secrets.clearRemoteNotificationCredential()
  secrets.clearJevCredential()
}

import { isApple } from '../../window/shortcuts.ts'

/** Where a key moves the choice: down, up, or not at all. Elsewhere Ctrl+N belongs to the application's menu. */
export function paletteStep({ key, ctrlKey }: { readonly key: string; readonly ctrlKey: boolean }, platform?: string) {
  const letter = ctrlKey && isApple(platform ?? navigator.platform) ? key : ''
  if (key === 'ArrowDown' || letter === 'n') return 1
  return key === 'ArrowUp' || letter === 'p' ? -1 : 0
}

/** The Enter that answers a result runs nothing: the row under it has often become another paid retry. */
export function paletteEnter(busy: boolean, resultShowing: boolean): 'run' | 'close' | 'wait' {
  if (busy) return 'wait'
  return resultShowing ? 'close' : 'run'
}

/** What an action has to say: nothing, why it failed, or something to read although it worked. */
export type PaletteOutcome = undefined | string | { readonly notice: string }

export interface PaletteSettled {
  readonly error?: string
  readonly notice?: string
  readonly refresh: boolean
  readonly close: boolean
}

export function paletteSettle(outcome: PaletteOutcome): PaletteSettled {
  if (outcome === undefined) return { refresh: true, close: true }
  if (typeof outcome === 'string') return { error: outcome, refresh: false, close: false }
  return { notice: outcome.notice, refresh: true, close: false }
}

export interface Choice {
  readonly index: number
  /** Of the row that the user has moved to. Until then the first row is chosen, whatever it is. */
  readonly id?: string
}

/** Rows come and go by themselves: the choice stays with its row, and only when that has gone with its place. */
export function chosenIndex(rows: readonly { readonly id: string }[], { index, id }: Choice): number {
  const found = id === undefined ? -1 : rows.findIndex((row) => row.id === id)
  return found >= 0 ? found : Math.min(index, rows.length - 1)
}

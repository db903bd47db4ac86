import type { Clock } from '@tolvane/core/clock.ts'
import type { AppWindow, Windows } from '@tolvane/desktop/desktop.ts'
import type { Outside } from '../outside.ts'
import { type DiscardRepos, discardUntouchedNewDraft } from '../sending/discard-draft.ts'
import { COMPOSE_WINDOW } from './window-kinds.ts'

interface ComposeWindow {
  readonly window: AppWindow
  /** Its page has loaded. Fails when no window comes. */
  readonly isThere: Promise<void>
}

/** Nobody can type into the window that asked until the new one is there, so this can't be waited for without end. */
const PATIENCE_MS = 15_000

/**
 * The windows that each show one draft alone. While a draft has one, no other window can change it: what is typed in two
 * places would otherwise overwrite each other.
 */
export class ComposeWindows {
  readonly #windows: Windows
  readonly #clock: Clock
  readonly #repos: DiscardRepos
  readonly #composeWindows = new Map<string, ComposeWindow>()

  constructor({ desktop, clock }: Pick<Outside, 'desktop' | 'clock'>, repos: DiscardRepos) {
    this.#windows = desktop.windows
    this.#clock = clock
    this.#repos = repos
  }

  /** Opens the draft's window, or brings it forward, and waits until one can write in it. */
  async openComposeWindow(draftId: string): Promise<void> {
    const { window, isThere } = this.#composeWindows.get(draftId) ?? this.#open(draftId)
    window.focus()
    await isThere
  }

  isOpen(draftId: string): boolean {
    return this.#composeWindows.has(draftId)
  }

  /** False when the draft has no window of its own. */
  focusComposeWindow(draftId: string): boolean {
    const open = this.#composeWindows.get(draftId)
    open?.window.focus()
    return open !== undefined
  }

  /** For each change of a draft that a window asks for. */
  assertComposeLease(draftId: string, asking: AppWindow): void {
    const holder = this.#composeWindows.get(draftId)?.window
    if (!holder || holder === asking) return
    throw new Error('This draft is exclusively open in its secure pop-out. Continue editing there or close it first.')
  }

  #open(draftId: string): ComposeWindow {
    const window = this.#windows.open(COMPOSE_WINDOW, { query: { compose: draftId }, hash: 'mail' })
    const open = { window, isThere: this.#comes(window) }
    this.#composeWindows.set(draftId, open)
    open.isThere.then(
      () => window.closed.then(() => this.#leave(draftId)),
      () => this.#composeWindows.delete(draftId),
    )
    return open
  }

  async #comes(window: AppWindow): Promise<void> {
    const late = Promise.withResolvers<never>()
    const stopWaiting = this.#clock.after(PATIENCE_MS, () => {
      window.close() // should it still come
      late.reject(new Error('The window did not open. Try again.'))
    })
    await Promise.race([window.loaded, late.promise]).finally(stopWaiting)
  }

  #leave(draftId: string): void {
    this.#composeWindows.delete(draftId)
    try {
      discardUntouchedNewDraft(this.#repos, draftId)
    } catch (error) {
      console.error('[compose] could not discard an untouched draft:', error)
    }
  }
}

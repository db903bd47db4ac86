import { randomUUID } from 'node:crypto'
import type { Clock } from '@tolvane/core/clock.ts'
import type { PushPayloads } from '#shared/bridge.ts'

/** One of the windows that have to store what is being written before the installer may close them. */
export interface RestartWindow {
  readonly id: number
  prepare(request: PushPayloads['prepareUpdateRestart']): void
  /** It can be worked in again. */
  release(id: string): void
}

const ANSWER_MS = 15_000

/** Why a draft can't be sent while the application is about to restart. */
export const DRAFT_NOT_SENT = 'An update restart is being prepared. Your draft has not been sent.'

/**
 * Lets the installer start only when every window has said that its drafts are stored. It calls nothing off: while mail is
 * on its way out, or a draft can't be saved, it refuses, and all is as it was.
 */
export class UpdateRestart {
  readonly #clock: Clock
  #request: { readonly id: string; readonly windows: readonly RestartWindow[] } | null = null
  /** What settles the answer of each window that still owes it. */
  readonly #pending = new Map<number, (saved: boolean) => void>()
  #isQuitting = false

  constructor(clock: Clock) {
    this.#clock = clock
  }

  /** From the first request to the windows until the process ends, or all has come to nothing. */
  get busy(): boolean {
    return this.#request !== null
  }

  /** For what would begin something that the restart then cuts off. */
  refuseWhileBusy(sentence = 'Please wait until the update restart finishes.'): void {
    if (this.busy) throw new Error(sentence)
  }

  /** A quit closes windows by the same road as the user, so it has to be known here. */
  get keepsWindows(): boolean {
    return this.busy && !this.#isQuitting
  }

  /** Whether the application may quit now. */
  acceptQuit(isInstalling: boolean): boolean {
    if (this.busy && !isInstalling) return false
    this.#isQuitting = true
    return true
  }

  /** Ends when the installer has been asked for. `install` gets what to call if it fails later. */
  async run(
    windows: readonly RestartWindow[],
    version: string,
    hasOutgoing: () => boolean,
    install: (onFailure: () => void) => void,
  ): Promise<void> {
    if (this.busy) throw new Error('An update restart is already being prepared.')
    if (hasOutgoing()) {
      throw new Error(
        'Mail is queued or sending. Wait for it to finish, or use Undo send, then restart. Nothing has been cancelled.',
      )
    }
    const id = randomUUID()
    this.#request = { id, windows }
    try {
      await this.#prepare(windows, { id, version })
      if (hasOutgoing()) {
        throw new Error('Mail started sending while preparing the restart. Wait for it to finish, then retry.')
      }
      install(() => this.release())
    } catch (error) {
      this.release()
      throw error
    }
  }

  /** A window's answer. Only `true` itself says that all is saved. */
  acknowledge(sender: number, id: unknown, saved: unknown): void {
    if (id === this.#request?.id) this.#pending.get(sender)?.(saved === true)
  }

  release(): void {
    if (!this.#request) return
    const { id, windows } = this.#request
    this.#request = null
    for (const settle of this.#pending.values()) settle(false)
    for (const window of windows) window.release(id)
  }

  async #prepare(windows: readonly RestartWindow[], request: PushPayloads['prepareUpdateRestart']): Promise<void> {
    const late = Promise.withResolvers<never>()
    const stopWaiting = this.#clock.after(ANSWER_MS, () =>
      late.reject(
        new Error('An open window did not confirm its drafts were saved. Check your open composers, then retry.'),
      ),
    )
    const answers = windows.map((window) => this.#answerOf(window, request))
    await Promise.race([Promise.all(answers), late.promise]).finally(stopWaiting)
  }

  #answerOf(window: RestartWindow, request: PushPayloads['prepareUpdateRestart']): Promise<void> {
    return new Promise((resolve, reject) => {
      this.#pending.set(window.id, (saved) => {
        this.#pending.delete(window.id)
        if (saved) resolve()
        else reject(new Error('A draft could not be saved. Check your open composers, then try restarting again.'))
      })
      window.prepare(request)
    })
  }
}

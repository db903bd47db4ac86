import type { Clock } from '@tolvane/core/clock.ts'
import { failureText } from '@tolvane/core/failure-text.ts'
import type { Desktop, DownloadProgress } from '@tolvane/desktop/desktop.ts'
import type { UpdateState } from '#shared/views/updates.ts'
import type { Outside } from '../outside.ts'
import { UpdateProgress } from './update-progress.ts'
import { updateRelease } from './update-release.ts'

export const NOT_READY = 'The update is not ready to install.'
const STILL_OPEN = 'TolvaneMail is still open. Check for an installer prompt, then close it before trying again.'

/** The installer ends this process long before. */
const INSTALL_MS = 30_000

type Offered = Extract<UpdateState, { phase: 'available' }>

interface Transfer {
  /** By the user. */
  readonly cancel: AbortController
  readonly progress: UpdateProgress
  readonly ended: Promise<UpdateState>
}

/**
 * Holds the one update state of this process. It downloads and installs only what the user asks for. Whatever fails here
 * becomes a state that the screens show, and nothing else depends on it.
 */
export class Updater {
  readonly #desktop: Desktop
  readonly #clock: Clock
  #state: UpdateState = { phase: 'idle' }
  #observer: (state: UpdateState) => void = () => {}
  #lastCheckStartedAt = 0
  #transfer: Transfer | null = null
  #endInstallWatch = () => {}

  constructor({ desktop, clock }: Pick<Outside, 'desktop' | 'clock'>) {
    this.#desktop = desktop
    this.#clock = clock
  }

  /** In milliseconds, or 0. */
  get lastCheckStartedAt(): number {
    return this.#lastCheckStartedAt
  }

  get isInstalling(): boolean {
    return this.#state.phase === 'ready' && this.#state.installing === true
  }

  /** Asks nobody. */
  updateState(): UpdateState {
    if (this.#state.phase !== 'downloading' || !this.#transfer?.progress.stalled(this.#now())) return this.#state
    const { secondsRemaining: _time, bytesPerSecond: _rate, ...state } = this.#state
    return { ...state, stalled: true }
  }

  /** There is one observer. It hears of every change of the state. */
  onUpdateState(observer: (state: UpdateState) => void): void {
    this.#observer = observer
  }

  /** An update that can already be downloaded or installed stays as it is. */
  async checkForUpdate(): Promise<UpdateState> {
    if (['checking', 'available', 'downloading', 'ready'].includes(this.#state.phase)) return this.#state
    if (!this.#desktop.isPackaged) return this.#become({ phase: 'unsupported' })
    this.#lastCheckStartedAt = this.#now()
    this.#become({ phase: 'checking' })
    try {
      const release = await this.#desktop.updates.check()
      if (!release) return this.#become({ phase: 'current' })
      return this.#become({ phase: 'available', version: release.version, release: updateRelease(release) })
    } catch (error) {
      if (/app-update\.yml/i.test(failureText(error))) return this.#become({ phase: 'unsupported' })
      return this.#fail(error)
    }
  }

  /** Answers when the download has ended. */
  async downloadUpdate(): Promise<UpdateState> {
    if (this.#state.phase !== 'available') return this.#state
    const cancel = new AbortController()
    const progress = new UpdateProgress(this.#now())
    const ended = this.#download(this.#state, cancel.signal, progress)
    this.#transfer = { cancel, progress, ended }
    return ended
  }

  /** Answers when nothing moves any more. */
  async cancelUpdateDownload(): Promise<UpdateState> {
    if (this.#state.phase !== 'downloading' || !this.#transfer) return this.#state
    this.#become({ ...this.#state, cancelling: true })
    this.#transfer.cancel.abort()
    return this.#transfer.ended
  }

  /** Asks for the installer, which ends this process. `onFailure` hears once if it does not. */
  installUpdate(onFailure: () => void = () => {}): void {
    if (this.#state.phase !== 'ready') throw new Error(NOT_READY)
    if (this.isInstalling) return
    const { installError: _, ...ready } = this.#state
    this.#become({ ...ready, installing: true })
    const attempt = new AbortController()
    const fail = (message: string) => {
      if (attempt.signal.aborted) return // it has failed before
      attempt.abort()
      endWatch()
      this.#become({ ...ready, installing: false, installError: message })
      onFailure()
    }
    const endWatch = this.#clock.after(INSTALL_MS, () => fail(STILL_OPEN))
    this.#endInstallWatch = endWatch
    // The window that has asked hears first that its request was taken.
    setImmediate(() => this.#desktop.updates.install(attempt.signal).catch((error) => fail(failureText(error))))
  }

  /** The process is about to end. */
  stop(): void {
    this.#endInstallWatch()
  }

  async #download(offered: Offered, signal: AbortSignal, progress: UpdateProgress): Promise<UpdateState> {
    const { version, release } = offered
    this.#become({ phase: 'downloading', version, release, percent: 0 })
    const onProgress = (measured: DownloadProgress) => {
      if (this.#transfer?.progress === progress && !signal.aborted) this.#advance(progress, measured)
    }
    try {
      await this.#desktop.updates.download({ signal, onProgress })
      if (!signal.aborted) return this.#become({ phase: 'ready', version, release })
    } catch (error) {
      if (!signal.aborted) return this.#fail(error)
    }
    return this.#become({ phase: 'available', version, release, cancelled: true })
  }

  #advance(progress: UpdateProgress, measured: DownloadProgress): void {
    if (this.#state.phase !== 'downloading') return
    const { version, release } = this.#state
    const now = {
      percent: Math.min(known(measured.percent) ?? this.#state.percent, 100),
      transferred: known(measured.transferred),
      total: known(measured.total),
      bytesPerSecond: known(measured.bytesPerSecond),
    }
    const secondsRemaining = progress.record(now, this.#now())
    this.#become({ phase: 'downloading', version, release, ...now, secondsRemaining })
  }

  #fail(error: unknown): UpdateState {
    console.warn('[update] failed:', error)
    return this.#become({ phase: 'error', message: failureText(error) })
  }

  #become(state: UpdateState): UpdateState {
    this.#state = state
    this.#observer(state)
    return state
  }

  #now(): number {
    return this.#clock.now().getTime()
  }
}

/** Undefined for what can't be measured, such as a rate over no time. */
function known(value: number): number | undefined {
  return Number.isFinite(value) && value >= 0 ? value : undefined
}

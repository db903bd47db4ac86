import { chmod, mkdir, rm } from 'node:fs/promises'
import path from 'node:path'
import { gt } from 'semver'
import type { DownloadOptions, Release, UpdateClient } from '../desktop.ts'
import { isUnchanged, writeInstaller } from './installer-file.ts'
import { type Offer, readFeed, readOffer } from './update-feed.ts'

export interface SignedUpdatesOptions {
  /** The one that runs. */
  readonly version: string
  /** The folder with the package's `app-update.yml`. */
  resources(): string
  /** A folder for the installer alone. It is emptied by every check and every download. */
  folder(): string
  readonly fetch: typeof globalThis.fetch
  /** Quits, runs the installer and starts the application again. False when it can't quit now. */
  install(installer: string): boolean
}

/** A server that says nothing must not keep the user from asking again. */
const ANSWER_MS = 30_000

/**
 * The publisher signs the version together with the hash of its installer. So neither the server nor the way from there has to
 * be trusted.
 */
export class SignedUpdates implements UpdateClient {
  readonly #options: SignedUpdatesOptions
  #offered: { readonly offer: Offer; readonly address: URL } | null = null
  #downloaded: { readonly offer: Offer; readonly installer: string } | null = null

  constructor(options: SignedUpdatesOptions) {
    this.#options = options
  }

  async check(): Promise<Release | null> {
    const { address, publisher } = readFeed(this.#options.resources())
    await this.#emptyFolder() // of what an earlier process has installed, or has not finished
    const answer = await this.#ask(address, AbortSignal.timeout(ANSWER_MS), (response) => response.arrayBuffer())
    const offer = readOffer(Buffer.from(answer), publisher)
    if (!gt(offer.version, this.#options.version)) return null
    this.#offered = { offer, address: new URL(offer.file, address) }
    console.log(`[update] version ${offer.version} is offered`)
    return offer
  }

  async download({ signal, onProgress }: DownloadOptions): Promise<void> {
    if (!this.#offered) throw new Error('No update has been offered yet.')
    const { offer, address } = this.#offered
    const installer = path.join(await this.#emptyFolder(), path.posix.basename(address.pathname))
    try {
      await this.#ask(address, signal, (response) => writeInstaller(installer, response, offer, { signal, onProgress }))
    } catch (error) {
      await this.#emptyFolder()
      throw error
    }
    await chmod(installer, 0o700)
    this.#downloaded = { offer, installer }
    console.log(`[update] version ${offer.version} is downloaded`)
  }

  async install(signal: AbortSignal): Promise<void> {
    const { offer, installer } = this.#downloaded ?? {}
    const isProven = offer && installer && (await isUnchanged(installer, offer))
    signal.throwIfAborted()
    if (!isProven) {
      throw new Error('The installer has changed since its download. Start the application again to get another.')
    }
    if (!this.#options.install(installer)) throw new Error('The application can’t quit now. Try again.')
  }

  async #emptyFolder(): Promise<string> {
    const folder = this.#options.folder()
    await rm(folder, { recursive: true, force: true })
    await mkdir(folder, { recursive: true, mode: 0o700 })
    return folder
  }

  async #ask<Value>(address: URL, signal: AbortSignal, read: (answer: Response) => Promise<Value>): Promise<Value> {
    try {
      const answer = await this.#options.fetch(address, { signal })
      if (!answer.ok) throw new Error(`The update server answered with error ${answer.status}.`)
      return await read(answer)
    } catch (error) {
      throw readable(error)
    }
  }
}

/** The user reads it. What the network says itself is "fetch failed" or "terminated". */
function readable(error: unknown): unknown {
  const { name, code } = Object(error)
  const isSilent = name === 'TimeoutError' || name === 'TypeError'
  if (isSilent) return new Error('The update server can’t be reached.', { cause: error })
  if (code === 'ENOSPC') return new Error('There is no room for the update on this disk.', { cause: error })
  return error
}

import { existsSync, readFileSync, rmSync } from 'node:fs'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import type { SecretStorage } from '@tolvane/desktop/desktop.ts'
import { writePrivateFile } from './private-file.ts'
import { KeychainUnavailableError } from './secret-errors.ts'

/**
 * A credential in a file that only this user of this machine can open. Without the system's secret storage there is
 * none: in plain text it would be a standing grant on a real account.
 */
export class SealedFile implements SecretStore {
  readonly #file: string
  readonly #storage: SecretStorage

  constructor(file: string, storage: SecretStorage) {
    this.#file = file
    this.#storage = storage
  }

  async read(): Promise<string | null> {
    if (!existsSync(this.#file)) return null
    if (!this.#storage.isAvailable()) throw new KeychainUnavailableError()
    const sealed = readFileSync(this.#file)
    try {
      return this.#storage.unseal(sealed)
    } catch {
      // Sealed for another user, or by a key that is gone: it never opens again, and its owner asks for a new one.
      rmSync(this.#file, { force: true })
      return null
    }
  }

  async write(secret: string): Promise<void> {
    if (!this.#storage.isAvailable()) throw new KeychainUnavailableError()
    writePrivateFile(this.#file, this.#storage.seal(secret))
  }

  async clear(): Promise<void> {
    rmSync(this.#file, { force: true })
  }
}

import { randomBytes } from 'node:crypto'
import type { SecretStorage } from '../desktop.ts'
import type { KeyringEntry } from './keyring.ts'
import { seal, unseal } from './sealing.ts'

/**
 * Seals texts with one random key, which the system's keyring keeps. A keyring takes no large texts, and reading one
 * from it takes time; a sealed file may be of any size and is read at once.
 */
export class KeyringStorage implements SecretStorage {
  readonly #findEntry: () => Promise<KeyringEntry>
  #key: Buffer | null = null
  #opening: Promise<string | null> | null = null

  constructor(findEntry: () => Promise<KeyringEntry>) {
    this.#findEntry = findEntry
  }

  /** Asked again meanwhile, it gives the same answer: two at once would ask the user twice. */
  open(hasSealed: boolean): Promise<string | null> {
    this.#opening ??= this.#open(hasSealed).finally(() => {
      this.#opening = null
    })
    return this.#opening
  }

  isAvailable(): boolean {
    return this.#key !== null
  }

  seal(text: string): Buffer {
    return seal(this.#openKey(), text)
  }

  unseal(sealed: Buffer): string {
    return unseal(this.#openKey(), sealed)
  }

  async #open(hasSealed: boolean): Promise<string | null> {
    try {
      this.#key ??= await loadOrCreateKey(await this.#findEntry(), hasSealed)
      return null
    } catch (error) {
      return error instanceof Error ? error.message : String(error)
    }
  }

  #openKey(): Buffer {
    if (!this.#key) throw new Error("The system's keyring is not open.")
    return this.#key
  }
}

async function loadOrCreateKey(entry: KeyringEntry, hasSealed: boolean): Promise<Buffer> {
  let text = await entry.read()
  if (text === null) {
    if (hasSealed) throw new Error('this keyring lacks the key that was made before, so it is another one')
    await entry.write(randomBytes(32).toString('base64'))
    text = await entry.read() // what counts is what the keyring gives back
  }
  const key = Buffer.from(text ?? '', 'base64')
  if (key.length !== 32) throw new Error("the key in the system's keyring is damaged")
  return key
}

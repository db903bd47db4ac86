/*
 * Keeps one secret text in a public field, where null means that nothing is stored, and counts the
 * reads.
 */
import type { SecretStore } from '@tolvane/core/secret-store.ts'

/** A credential's place without a keyring. */
export class MemoryStore implements SecretStore {
  text: string | null = null
  reads = 0

  async read(): Promise<string | null> {
    this.reads++
    return this.text
  }

  async write(text: string): Promise<void> {
    this.text = text
  }

  async clear(): Promise<void> {
    this.text = null
  }
}

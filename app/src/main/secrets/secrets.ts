import { randomBytes } from 'node:crypto'
import { existsSync, readFileSync, rmSync } from 'node:fs'
import path from 'node:path'
import type { SecretStore } from '@tolvane/core/secret-store.ts'
import type { Desktop, SecretStorage } from '@tolvane/desktop/desktop.ts'
import { DB_FILE } from '#shared/product.ts'
import { isCarriedOver } from '../configuration/userdata.ts'
import { writePrivateFile } from './private-file.ts'
import { SealedFile } from './sealed-file.ts'
import { KeychainUnavailableError, SealedKeyUnreadableError } from './secret-errors.ts'

/** `dev-insecure`: the key lies in plain text beside the store, which is encrypted all the same. */
export type KeyCustody = 'keychain' | 'dev-insecure'

const DEV_ESCAPE_HATCH = 'TOLVANE_DEV_INSECURE_KEY'
const KEY_FILE = 'store.key'
const DEV_KEY_FILE = 'store.key.dev-insecure'
/** Where the store's key can lie. */
export const KEY_FILES: readonly string[] = [KEY_FILE, DEV_KEY_FILE]
const MSAL_CACHE_FILE = 'msal.cache'
const GOOGLE_CACHE_FILE = 'google.cache'
const REMOTE_NOTIFICATION_FILE = 'remote-notification.cache'
const JEV_KEY_FILE = 'jev-key.cache'

/** Whether there is a store whose key this user's keyring once sealed. Another keyring's key would never open it. */
export function hasSealedStore(desktop: Pick<Desktop, 'path'>): boolean {
  const folder = desktop.path('userData')
  return existsSync(path.join(folder, KEY_FILE)) && !isCarriedOver(folder)
}

/** The key of the store and the credentials beside it. The desktop's secret storage has to be open by now. */
export class Secrets {
  readonly #desktop: Pick<Desktop, 'isPackaged' | 'path' | 'secrets'>
  #custody: KeyCustody | null = null

  constructor(desktop: Pick<Desktop, 'isPackaged' | 'path' | 'secrets'>) {
    this.#desktop = desktop
  }

  /** 64 hexadecimal characters, made on the first run and never changed. */
  loadOrCreateStoreKey(): string {
    if (this.#isLockedOut()) {
      // A new key would not open the store, which would then look damaged.
      throw new Error(
        'The store key is sealed with a keyring that is not open now. Unlock it, or start TolvaneMail in the desktop session that has it.',
      )
    }
    this.#custody = this.#chooseCustody()
    return this.#custody === 'keychain' ? this.#sealedKey() : this.#plainKey()
  }

  keyCustody(): KeyCustody {
    if (!this.#custody) throw new Error('keyCustody() called before the store key was loaded.')
    return this.#custody
  }

  /** The key of a restored backup as this machine keeps it. The caller writes the file. */
  sealStoreKeyForCurrentUser(key: string): { fileName: string; blob: Buffer } {
    if (!/^[0-9a-f]{64}$/.test(key)) throw new Error('The imported store key is not valid.')
    return this.#chooseCustody() === 'keychain'
      ? { fileName: KEY_FILE, blob: this.#desktop.secrets.seal(key) }
      : { fileName: DEV_KEY_FILE, blob: PLAIN_TEXT.seal(key) }
  }

  storeKeyPath(): string {
    return this.#file(KEY_FILE)
  }

  storeDbPath(): string {
    return this.#file(DB_FILE)
  }

  /** Whether a sign-in could be kept now. */
  canSignIn(): boolean {
    return this.#desktop.secrets.isAvailable()
  }

  msalCacheStore(): SecretStore {
    return this.#sealedStore(MSAL_CACHE_FILE)
  }

  googleCacheStore(): SecretStore {
    return this.#sealedStore(GOOGLE_CACHE_FILE)
  }

  remoteNotificationCredentialStore(): SecretStore {
    return this.#sealedStore(REMOTE_NOTIFICATION_FILE)
  }

  jevCredentialStore(): SecretStore {
    return this.#sealedStore(JEV_KEY_FILE)
  }

  clearRemoteNotificationCredential(): void {
    rmSync(this.#file(REMOTE_NOTIFICATION_FILE), { force: true })
  }

  clearJevCredential(): void {
    rmSync(this.#file(JEV_KEY_FILE), { force: true })
  }

  #isLockedOut(): boolean {
    const hasOnlySealedKey = existsSync(this.storeKeyPath()) && !existsSync(this.#file(DEV_KEY_FILE))
    return hasOnlySealedKey && !this.#desktop.secrets.isAvailable()
  }

  /**
   * Rather no start at all than a store whose key anyone can read. But from its source folder the application has to
   * start on a machine without a keyring too, unless a developer has switched that off.
   */
  #chooseCustody(): KeyCustody {
    if (this.#desktop.secrets.isAvailable()) return 'keychain'
    if (!this.#desktop.isPackaged && (process.env[DEV_ESCAPE_HATCH] ?? '1') === '1') return 'dev-insecure'
    throw new KeychainUnavailableError()
  }

  /** A store that was made without a keyring opens with the same key once there is one. */
  #sealedKey(): string {
    const plainFile = this.#file(DEV_KEY_FILE)
    const plainKey = !this.#desktop.isPackaged && existsSync(plainFile) ? readFileSync(plainFile, 'utf8') : null
    if (plainKey !== null && !existsSync(this.storeKeyPath())) {
      writePrivateFile(this.storeKeyPath(), this.#desktop.secrets.seal(plainKey))
      return plainKey // and its file stays until a later start shows that the keyring opens the sealed one
    }
    const key = loadOrCreateKey(this.storeKeyPath(), this.#desktop.secrets)
    if (key === plainKey) rmSync(plainFile)
    return key
  }

  #plainKey(): string {
    const file = this.#file(DEV_KEY_FILE)
    if (process.env[DEV_ESCAPE_HATCH]) {
      console.warn(
        `[secrets] ${DEV_ESCAPE_HATCH}=1 and no OS keychain: keeping the store key in plaintext at ${file}. The database is still encrypted, but the key is readable by anything that can read your home directory. Never use this for a real mailbox.`,
      )
    } else console.debug(`[secrets] no OS keychain: keeping the store key in plaintext at ${file}`)
    return loadOrCreateKey(file, PLAIN_TEXT)
  }

  #sealedStore(name: string): SecretStore {
    return new SealedFile(this.#file(name), this.#desktop.secrets)
  }

  #file(name: string): string {
    return path.join(this.#desktop.path('userData'), name)
  }
}

type Seal = Pick<SecretStorage, 'seal' | 'unseal'>

const PLAIN_TEXT: Seal = {
  seal: (text) => Buffer.from(text),
  unseal: (bytes) => bytes.toString(),
}

function loadOrCreateKey(file: string, storage: Seal): string {
  if (existsSync(file)) {
    const sealed = readFileSync(file)
    try {
      return storage.unseal(sealed)
    } catch (error) {
      throw new SealedKeyUnreadableError(file, error) // and the file stays: under its old identity it still opens
    }
  }
  const key = randomBytes(32).toString('hex')
  writePrivateFile(file, storage.seal(key))
  return key
}

/** Where one credential is kept. */
export interface SecretStore {
  /** Null when there is none. */
  read(): Promise<string | null>
  write(secret: string): Promise<void>
  clear(): Promise<void>
}

import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'

/** Bytes: mark 0 to 4, nonce to 16, tag to 32, then the text. */
const MARK = Buffer.from('TVS1')
const CIPHER = 'aes-256-gcm'

export function seal(key: Buffer, text: string): Buffer {
  const nonce = randomBytes(12)
  const cipher = createCipheriv(CIPHER, key, nonce).setAAD(MARK)
  const hidden = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([MARK, nonce, cipher.getAuthTag(), hidden])
}

/** Fails when the text was sealed with another key or was changed since. */
export function unseal(key: Buffer, sealed: Buffer): string {
  const isOurs = sealed.length >= 32 && sealed.subarray(0, 4).equals(MARK)
  if (!isOurs) throw new Error('These bytes were not sealed by this application.')
  const decipher = createDecipheriv(CIPHER, key, sealed.subarray(4, 16), { authTagLength: 16 })
  decipher.setAAD(MARK).setAuthTag(sealed.subarray(16, 32))
  return Buffer.concat([decipher.update(sealed.subarray(32)), decipher.final()]).toString('utf8')
}

import { createPublicKey, type KeyObject, verify } from 'node:crypto'
import { readFileSync } from 'node:fs'
import path from 'node:path'
import { valid } from 'semver'
import { parse } from 'yaml'

/** Where a package's newer versions are announced, and who may announce them. */
export interface UpdateFeed {
  readonly address: URL
  readonly publisher: KeyObject
}

/** What the publisher offers for this system. */
export interface Offer {
  readonly version: string
  readonly name?: unknown
  readonly notes?: unknown
  /** The installer's address; it may be relative to the feed's. */
  readonly file: string
  /** In bytes. */
  readonly size: number
  /** Of the installer, as `sha512sum` prints it. */
  readonly sha512: string
}

const FEED_FILE = 'app-update.yml'

/** Packaging puts the file there. Every failure names it: it means that this package has no feed. */
export function readFeed(resources: string): UpdateFeed {
  const { feed, publicKey } = Object(parse(readFileSync(path.join(resources, FEED_FILE), 'utf8')))
  const address = URL.parse(String(feed))
  if (address?.protocol !== 'https:') throw new Error(`${FEED_FILE} names no feed with an https address.`)
  try {
    return { address, publisher: createPublicKey(publicKey) }
  } catch (cause) {
    throw new Error(`${FEED_FILE} has no public key that can be read.`, { cause })
  }
}

/** The first line is the publisher's signature of all the others, which are the offer. */
export function readOffer(announcement: Buffer, publisher: KeyObject): Offer {
  const lineEnd = announcement.indexOf('\n')
  const signature = Buffer.from(announcement.toString('latin1', 0, Math.max(lineEnd, 0)), 'base64')
  const signed = announcement.subarray(lineEnd + 1)
  if (!verify(null, signed, publisher, signature)) {
    throw new Error('What the update server offers was not signed by the publisher of this application.')
  }
  const offer: Offer = JSON.parse(signed.toString())
  const { version, file, size, sha512 } = offer
  const isWhole = valid(version) && typeof file === 'string' && Number.isSafeInteger(size) && typeof sha512 === 'string'
  if (!isWhole) throw new Error('What the update server offers can’t be read by this version.')
  return offer
}

/*
 * Plays the server that announces and hands out new versions, signed with an Ed25519 key pair made
 * for each feed. `packageFor` writes the feed's address and the public key into the desktop's
 * resources and turns its `updateFetch` to this service. The answers read `release`, `installer`,
 * `exchanged` and `signer` at the time of the request, so a test can change them between two
 * requests.
 */
import { createHash, generateKeyPairSync, sign } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Release } from '@tolvane/desktop/desktop.ts'
import type { FakeSystem } from './fake-desktop.ts'
import { LoopbackService, type Refusal, type SeenRequest, type ServiceAnswer } from './loopback-service.ts'

/**
 * Holds the host as well as the path, and its leading slash completes the `https:/` that
 * `packageFor` puts before it.
 */
const FEED = '/updates.tolvane.example/linux/latest'

/** Where the publisher announces new versions, on this machine. */
export class FakeUpdateFeed extends LoopbackService {
  release: Release = { version: '0.3.0' }
  /** What the publisher has built. */
  installer = Buffer.from('#!/bin/sh\n')
  /** What the server gives out in its place, or null. */
  exchanged: Buffer | null = null
  readonly publisher = newPublisher()
  /** Who signs the announcement. */
  signer = this.publisher

  static async start(): Promise<FakeUpdateFeed> {
    const feed = new FakeUpdateFeed('')
    await feed.listen()
    return feed
  }

  /** From now on the desktop's application has come in a package of this publisher. */
  packageFor(desktop: FakeSystem): void {
    const resources = desktop.path('resources')
    const publicKey = this.publisher.publicKey.export({ type: 'spki', format: 'pem' }).toString()
    // The key's lines are indented by two spaces, so that YAML reads them as one block under
    // `publicKey: |`.
    const lines = [`feed: https:/${FEED}`, 'publicKey: |', ...publicKey.split('\n').map((line) => `  ${line}`)]
    mkdirSync(resources, { recursive: true })
    writeFileSync(path.join(resources, 'app-update.yml'), lines.join('\n'))
    desktop.isPackaged = true
    desktop.updateFetch = this.fetch
  }

  protected answer(_request: SeenRequest, { pathname }: URL): ServiceAnswer {
    if (pathname === '/linux/latest') return { status: 200, body: this.#announcement() }
    // `exchanged` changes only the download. The announcement still describes `installer`, so size
    // or hash no longer fit.
    return { status: 200, body: this.exchanged ?? this.installer }
  }

  protected refusalBody({ message }: Refusal): unknown {
    return message
  }

  #announcement(): string {
    const sha512 = createHash('sha512').update(this.installer).digest('hex')
    const file = `TolvaneMail-${this.release.version}`
    const offer = JSON.stringify({ ...this.release, file, size: this.installer.length, sha512 })
    // The signature covers exactly the bytes of `offer`, so the same string has to be signed and
    // sent. Ed25519 takes no separate digest, hence the null.
    return `${sign(null, Buffer.from(offer), this.signer.privateKey).toString('base64')}\n${offer}`
  }
}

export function newPublisher() {
  return generateKeyPairSync('ed25519')
}

import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { FakeDesktop } from '@tolvane/testkit/fake-desktop.ts'
import { FakeUpdateFeed, newPublisher } from '@tolvane/testkit/fake-update-feed.ts'
import { beforeEach, expect, test } from 'vitest'
import type { DownloadProgress } from '../desktop.ts'

let desktop: FakeDesktop
let feed: FakeUpdateFeed
let progress: DownloadProgress[]
const never = new AbortController().signal

beforeEach(async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  desktop = new FakeDesktop(folder, '0.2.9')
  feed = await FakeUpdateFeed.start()
  feed.packageFor(desktop)
  progress = []
  return async () => {
    await feed.close()
    rmSync(folder, { recursive: true })
  }
})

const kept = () => path.join(desktop.path('userData'), 'updates')
const download = (signal = never) => desktop.updates.download({ signal, onProgress: (now) => progress.push(now) })

test('a newer version is offered, downloaded, and installed when the application has ended', async () => {
  feed.release = { version: '0.2.10', name: 'Calmer', notes: 'Less to see.' }
  feed.installer = Buffer.alloc(3_000_000, 'installer')
  expect(await desktop.updates.check()).toMatchObject(feed.release)
  await download()
  expect(progress.at(-1)).toMatchObject({ percent: 100, transferred: 3_000_000, total: 3_000_000 })
  await desktop.updates.install(never)
  const { exitCode, installer } = desktop.lifecycle
  expect(exitCode).toBe(0)
  expect(readFileSync(installer ?? '').equals(feed.installer)).toBe(true)
  expect(statSync(installer ?? '').mode & 0o777).toBe(0o700)
})

test.each(['0.2.9', '0.2.8', '0.2.9-beta.1'])('version %s is no news', async (version) => {
  feed.release = { version }
  expect(await desktop.updates.check()).toBeNull()
  await expect(download()).rejects.toThrow('No update has been offered')
})

test.each([
  ['nobody answers', 'can’t be reached', () => (feed.fault = () => 'no answer')],
  ['the server refuses', 'error 503', () => (feed.fault = () => ({ status: 503 }))],
  ['a page of the network answers', 'not signed', () => (feed.fault = () => ({ status: 200, page: '<h1>Sign in' }))],
  ['somebody else has signed', 'not signed', () => (feed.signer = newPublisher())],
  ['the package has no feed', 'app-update.yml', () => rmSync(path.join(desktop.path('resources'), 'app-update.yml'))],
])('when %s, the check says so', async (_case, message, spoil) => {
  spoil()
  await expect(desktop.updates.check()).rejects.toThrow(message)
})

test.each([
  ['another file', 'not what the publisher has signed', () => (feed.exchanged = Buffer.from('#!/bin/no\n'))],
  ['more than was signed', 'not what', () => (feed.exchanged = Buffer.concat([feed.installer, Buffer.alloc(9)]))],
  ['a part of the file', 'can’t be reached', () => (feed.fault = () => 'answer cut off')],
  ['an error', 'error 404', () => (feed.fault = () => ({ status: 404 }))],
])('a server that gives %s leaves nothing behind', async (_what, message, spoil) => {
  await desktop.updates.check()
  spoil()
  await expect(download()).rejects.toThrow(message)
  expect(readdirSync(kept())).toEqual([])
  await expect(desktop.updates.install(never)).rejects.toThrow()
  expect(desktop.lifecycle.installer).toBeNull()
})

test('a cancelled download stops and leaves nothing behind', async () => {
  await desktop.updates.check()
  feed.fault = () => 'answer stalls'
  const cancel = new AbortController()
  const downloading = download(cancel.signal)
  await expect.poll(() => existsSync(kept()) && readdirSync(kept()).length).toBe(1)
  cancel.abort()
  await expect(downloading).rejects.toThrow('aborted')
  expect(readdirSync(kept())).toEqual([])
})

test('an installer that was changed on the disk is not run', async () => {
  await desktop.updates.check()
  await download()
  const [name = ''] = readdirSync(kept())
  writeFileSync(path.join(kept(), name), '#!/bin/no\n')
  await expect(desktop.updates.install(never)).rejects.toThrow('has changed')
  expect(desktop.lifecycle.exitCode).toBeNull()
})

test('an install that was given up, or a refused quit, ends nothing', async () => {
  await desktop.updates.check()
  await download()
  await expect(desktop.updates.install(AbortSignal.abort())).rejects.toThrow('aborted')
  desktop.lifecycle.onQuitRequested(() => false)
  await expect(desktop.updates.install(never)).rejects.toThrow('can’t quit')
  expect(desktop.lifecycle).toMatchObject({ exitCode: null, installer: null })
})

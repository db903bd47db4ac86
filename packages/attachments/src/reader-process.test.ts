/*
 * Runs real reader processes against files made to exhaust memory or time, and checks that the
 * next file is still read. The last test starts another program under the same restrictions to see
 * what it can reach.
 */
import { once } from 'node:events'
import path from 'node:path'
import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { FileReaderProcess, startShutIn } from './reader-process.ts'
import { pdfOfContents } from './testing/test-files.ts'

const MB = 1024 * 1024

test('a file that takes too much ends its reader, and holds up nothing else', async () => {
  const reader = new FileReaderProcess({ timeMs: 100_000, memoryBytes: 250 * MB })
  // 100 MB of spaces, deflated twice, so that under 4000 bytes unpack to far more than the 250 MB
  // limit leaves room for.
  const bomb = pdfOfContents(
    [deflateSync(deflateSync(Buffer.alloc(100 * MB, ' ')))],
    '',
    '/Filter[/FlateDecode/FlateDecode]',
  )
  // The ticks show that this process keeps running its timers while the other one is busy.
  let ticks = 0
  const clock = setInterval(() => ticks++, 10)
  // Both are asked for at once; the second waits for the first to fail and then gets a new
  // process.
  const [bombed, next] = await Promise.allSettled([
    reader.read('bomb.pdf', bomb),
    reader.read('a.txt', Buffer.from('hello')),
  ])
  clearInterval(clock)
  expect(bomb.length).toBeLessThan(4000)
  expect(bombed.status).toBe('rejected')
  expect(next).toMatchObject({ value: 'hello' })
  expect(ticks).toBeGreaterThan(10)
})

test('a file that takes too long ends its reader', async () => {
  // The high memory limit leaves time as the one that is meant to end this reader.
  const reader = new FileReaderProcess({ timeMs: 2000, memoryBytes: 2000 * MB })
  const slow = pdfOfContents([deflateSync(Buffer.alloc(100 * MB, 'q Q '))], '', '/Filter/FlateDecode')
  await expect(reader.read('slow.pdf', slow)).rejects.toThrow()
  expect(await reader.read('a.txt', Buffer.from('hello'))).toBe('hello')
})

test('the reader sees nothing of the machine but its own code', async () => {
  const child = startShutIn(path.join(import.meta.dirname, 'testing/look-around.ts'))
  const [found] = await once(child, 'message')
  expect(found).toEqual({ open: ['its own code'], variables: [] })
})

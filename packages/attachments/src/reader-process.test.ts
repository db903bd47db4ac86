import { deflateSync } from 'node:zlib'
import { expect, test } from 'vitest'
import { FileReaderProcess } from './reader-process.ts'
import { pdfOfContents } from './test-files.ts'

const MB = 1024 * 1024

test('a file that takes too much ends its reader, and holds up nothing else', async () => {
  const reader = new FileReaderProcess({ timeMs: 20_000, memoryBytes: 250 * MB })
  const bomb = pdfOfContents(
    [deflateSync(deflateSync(Buffer.alloc(200 * MB, ' ')))],
    '',
    '/Filter[/FlateDecode/FlateDecode]',
  )
  let ticks = 0
  const clock = setInterval(() => ticks++, 10)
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
  const reader = new FileReaderProcess({ timeMs: 500, memoryBytes: 2000 * MB })
  const slow = pdfOfContents([deflateSync(Buffer.alloc(100 * MB, 'q Q '))], '', '/Filter/FlateDecode')
  await expect(reader.read('slow.pdf', slow)).rejects.toThrow()
  expect(await reader.read('a.txt', Buffer.from('hello'))).toBe('hello')
})

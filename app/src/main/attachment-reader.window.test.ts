import { fork } from 'node:child_process'
import { once } from 'node:events'
import path from 'node:path'
import type { Answer, FileToRead } from '@tolvane/attachments/reader-program.ts'
import { pdfOf, workbookOf } from '@tolvane/attachments/test-files.ts'
import { expect, inject, test } from 'vitest'

test('the built application has its reader, with the libraries', async () => {
  const workbook = await workbookOf((book) => book.addWorksheet('S').addRow(['hello']))
  const reader = fork(path.join(inject('built'), 'main/reader-program.js'), { serialization: 'advanced' })
  const textOf = async (filename: string, bytes: Uint8Array) => {
    const limits = { timeMs: 20_000, memoryBytes: 1024 ** 3 }
    reader.send({ filename, bytes, limits } satisfies FileToRead)
    const [answer]: Answer[] = await once(reader, 'message')
    return answer.text
  }
  expect(await textOf('a.pdf', pdfOf(['hello']))).toBe('Page 1:\nhello')
  expect(await textOf('a.xlsx', workbook)).toBe('Sheet: S\nhello')
  reader.kill()
})

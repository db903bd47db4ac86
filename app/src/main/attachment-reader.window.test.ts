import { once } from 'node:events'
import path from 'node:path'
import { startShutIn } from '@tolvane/attachments/reader-process.ts'
import type { Answer, FileToRead } from '@tolvane/attachments/reader-program.ts'
import { pdfOf, workbookFile } from '@tolvane/attachments/testing/test-files.ts'
import { expect, inject, test } from 'vitest'

test('the built application has its reader, with the libraries', async () => {
  const reader = startShutIn(path.join(inject('built'), 'main/reader-program.js'))
  const textOf = async (filename: string, bytes: Uint8Array) => {
    const limits = { timeMs: 100_000, memoryBytes: 1024 ** 3 }
    reader.send({ filename, bytes, limits } satisfies FileToRead)
    const [answer]: Answer[] = await once(reader, 'message')
    return answer.text
  }
  expect(await textOf('a.pdf', pdfOf(['hello']))).toBe('Page 1:\nhello')
  expect(await textOf('a.xlsx', workbookFile('plan.xlsx'))).toContain('Sheet: Plan A\nName\t12.5')
  reader.kill()
})

import { mkdirSync, mkdtempSync, readdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { withScratchFolder } from './scratch-folder.ts'

test('the first run removes what a process that crashed has left behind, and nothing else', async () => {
  const temporary = mkdtempSync(path.join(tmpdir(), 'tolvane-scratch-'))
  vi.stubEnv('TMPDIR', temporary)
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(temporary, { recursive: true })
  })
  const leave = (name: string, minutesAgo: number) => {
    const folder = path.join(temporary, name)
    mkdirSync(folder)
    writeFileSync(path.join(folder, 'out.txt'), 'The lease ends in May.')
    const then = new Date(Date.now() - minutesAgo * 60_000)
    utimesSync(folder, then, then)
  }
  leave('tolvane-cli-crashed', 11)
  leave('tolvane-cli-at-work', 9)
  leave('somebody-elses', 11)
  await withScratchFolder(async () => {})
  expect(readdirSync(temporary).sort()).toEqual(['somebody-elses', 'tolvane-cli-at-work'])
})

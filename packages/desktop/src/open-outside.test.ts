import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { openLink, showFile } from './open-outside.ts'

test.runIf(process.platform === 'linux')('only web and mail addresses reach the system, as they are', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const opened = path.join(folder, 'opened')
  writeFileSync(path.join(folder, 'xdg-open'), `#!/bin/sh\necho "$#" "$1" >> '${opened}'\n`, { mode: 0o755 })
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`)

  await openLink('https://example.com/?a=$(id)&b=`id`;c')
  await openLink('mailto:ana@example.com')
  for (const url of ['file:///etc/passwd', 'javascript:alert(1)', '--help', 'smb://host/share', ''])
    await expect(openLink(url)).rejects.toThrow()
  await showFile(async () => null, '/home/ana/a file')
  const lines = ['1 https://example.com/?a=$(id)&b=`id`;c', '1 mailto:ana@example.com', '1 /home/ana', '']
  expect(readFileSync(opened, 'utf8').split('\n')).toEqual(lines)

  writeFileSync(path.join(folder, 'xdg-open'), '#!/bin/sh\nexit 3\n')
  await expect(openLink('https://example.com')).rejects.toThrow('Set a default browser there and try again.')
  vi.unstubAllEnvs()
})

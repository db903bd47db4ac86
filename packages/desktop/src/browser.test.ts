import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { findBrowser } from './browser.ts'

test.runIf(process.platform === 'linux')('a snap draws the windows only where there is no other browser', () => {
  const root = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => {
    vi.unstubAllEnvs()
    rmSync(root, { recursive: true })
  })
  const install = (name: string, script: string) => {
    mkdirSync(path.dirname(path.join(root, name)), { recursive: true })
    writeFileSync(path.join(root, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
    return path.join(root, name)
  }
  vi.stubEnv('PATH', ['one', 'two'].map((folder) => path.join(root, folder)).join(path.delimiter))
  const snap = install('one/chromium-browser', 'exec /snap/bin/chromium "$@"')
  expect(findBrowser()).toBe(snap)
  const chrome = install('two/google-chrome', 'exec /opt/google/chrome/chrome "$@"')
  expect(findBrowser()).toBe(chrome)
})

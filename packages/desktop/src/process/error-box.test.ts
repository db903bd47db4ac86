import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { showErrorBox } from './error-box.ts'

test.runIf(process.platform === 'linux')('a program that shows no box leaves it to the next', () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const shown = path.join(folder, 'shown')
  const install = (name: string, script: string) =>
    writeFileSync(path.join(folder, name), `#!/bin/sh\n${script}\n`, { mode: 0o755 })
  install('zenity', 'exit 1')
  install('xmessage', `printf '%s|' "$@" > '${shown}'`)
  install('notify-send', `echo twice > '${shown}'`)
  vi.stubEnv('PATH', folder)
  vi.stubEnv('DISPLAY', ':0')
  const terminal = vi.spyOn(console, 'error').mockReturnValue()
  const clock = vi.spyOn(Date, 'now').mockReturnValue(0) // on a busy machine even a program that shows nothing takes a while

  showErrorBox('TolvaneMail cannot start', 'It says "no" & $HOME')
  expect(readFileSync(shown, 'utf8')).toBe('-center|-title|TolvaneMail cannot start|It says "no" & $HOME|')
  expect(terminal).toHaveBeenCalledWith('TolvaneMail cannot start\nIt says "no" & $HOME')

  vi.unstubAllEnvs()
  terminal.mockRestore()
  clock.mockRestore()
})

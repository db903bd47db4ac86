import { spawnSync } from 'node:child_process'
import { appendFileSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { loginItem } from './login-item.ts'

let home = ''
beforeEach(() => {
  home = mkdtempSync(path.join(tmpdir(), 'tolvane-'))
  vi.stubEnv('XDG_CONFIG_HOME', home)
})
afterEach(() => {
  vi.unstubAllEnvs()
  rmSync(home, { recursive: true })
})

test.runIf(process.platform === 'linux')('is on until the user or the desktop switches it off', () => {
  const item = loginItem('TolvaneMail', ['tolvanemail'], null)
  expect(item.opensAtLogin()).toBe(false)
  item.setOpenAtLogin(true)
  expect(item.opensAtLogin()).toBe(true)
  appendFileSync(path.join(home, 'autostart/tolvanemail.desktop'), 'Hidden=true\n')
  expect(item.opensAtLogin()).toBe(false)
  item.setOpenAtLogin(true)
  expect(item.opensAtLogin()).toBe(true)
  item.setOpenAtLogin(false)
  item.setOpenAtLogin(false)
  expect(item.opensAtLogin()).toBe(false)
})

test('a desktop starts the very command, hidden, in its folder', async ({ skip }) => {
  skip(spawnSync('gio', ['version']).error !== undefined, 'gio, which reads desktop files, is not installed')
  const folder = path.join(home, 'Büro & (alt); neu')
  mkdirSync(folder)
  const program = path.join(folder, 'program.js')
  writeFileSync(
    program,
    `require('fs').writeFileSync('seen', JSON.stringify([process.cwd(), process.env.PATH, ...process.argv.slice(2)]))`,
  )
  const terminalPath = `${home}/50 % of tools:${process.env.PATH}`
  vi.stubEnv('PATH', terminalPath)
  loginItem('TolvaneMail', [process.execPath, program, 'a;b c'], folder).setOpenAtLogin(true)
  vi.stubEnv('PATH', '/usr/bin:/bin')
  spawnSync('gio', ['launch', path.join(home, 'autostart/tolvanemail.desktop')])

  const seen = () => JSON.parse(readFileSync(path.join(folder, 'seen'), 'utf8'))
  await expect.poll(seen).toEqual([folder, terminalPath, 'a;b c', '--hidden'])
})

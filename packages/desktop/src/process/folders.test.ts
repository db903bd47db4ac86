import { homedir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, test, vi } from 'vitest'
import { Folders } from './folders.ts'

afterEach(() => void vi.unstubAllEnvs())

test.runIf(process.platform === 'linux').each([
  ['/home/ana/settings', '/home/ana/settings/TolvaneMail'],
  ['', path.join(homedir(), '.config/TolvaneMail')],
  ['relative', path.join(homedir(), '.config/TolvaneMail')],
])('with XDG_CONFIG_HOME "%s" the data lies in %s', (setting, expected) => {
  vi.stubEnv('XDG_CONFIG_HOME', setting)
  expect(new Folders('TolvaneMail', '/opt/app').path('userData')).toBe(expected)
})

test('everything moves with the data folder, until somebody has asked for it', () => {
  const folders = new Folders('TolvaneMail', '/opt/tolvanemail/app')
  folders.setPath('userData', '/tmp/profile')
  expect(folders.path('logs')).toBe('/tmp/profile/logs')
  expect(folders.path('sessionData')).toBe('/tmp/profile/session')
  expect(() => folders.setPath('sessionData', '/tmp/other')).toThrow('in use')
  expect(folders.path('resources')).toBe('/opt/tolvanemail')
})

import { expect, test } from 'vitest'
import { type CommandHost, describeResolution, resolveCommand } from './command-resolution.ts'

const NODE = 'C:\\nodejs\\node.exe'
const SHIM = 'C:\\npm\\codex.cmd'
const SCRIPT = 'C:\\npm\\node_modules\\codex\\bin\\codex.js'

/** A Windows machine that has these files, some with their text. */
function windows(files: Record<string, string>, env: NodeJS.ProcessEnv = {}): CommandHost {
  return {
    platform: 'win32',
    env: { PATH: 'C:\\empty;;C:\\npm;C:\\nodejs', ...env },
    execPath: 'C:\\TolvaneMail\\tolvane.exe',
    fileExists: (path) => path in files,
    readText: (path) => files[path],
  }
}

test.each([
  ['%~dp0\\node_modules\\codex\\bin\\codex.js'],
  ['%dp0%\\node_modules/codex/bin/codex.js'],
  ['%~DP0node_modules\\codex\\bin\\codex.js'],
])('a shim gives way to the script that it wraps: %s', (wrapped) => {
  const shim = `IF EXIST "%dp0%\\node.exe" (SET "_prog=%dp0%\\node.exe")\r\n"%_prog%"  "${wrapped}" %*`
  const host = windows({ [SHIM]: shim, [SCRIPT]: '', [NODE]: '', 'C:\\npm\\node.cmd': '' })
  expect(resolveCommand('codex', host)).toEqual({ file: NODE, prefix: [SCRIPT] })
  expect(describeResolution('codex', host)).toBe(`It resolved to ${SHIM}, which wraps ${SCRIPT}, run with ${NODE}.`)
})

test('a shim around a program gives way to it', () => {
  const program = 'C:\\npm\\node_modules\\claude-code\\bin\\claude.exe'
  const shim = 'CALL :find_dp0\r\n"%dp0%\\node_modules\\claude-code\\bin\\claude.exe"   %*'
  const host = windows({ 'C:\\npm\\claude.cmd': shim, [program]: '', [NODE]: '' })
  expect(resolveCommand('claude', host)).toEqual({ file: program, prefix: [] })
  expect(describeResolution('claude', host)).toBe(`It resolved to ${program}.`)
})

test('without a script runtime on the PATH, the application runs the script itself', () => {
  const host = windows({ [SHIM]: '"%dp0%\\node_modules\\codex\\bin\\codex.js" %*', [SCRIPT]: '' })
  expect(resolveCommand('codex', host)).toEqual({ file: host.execPath, prefix: [SCRIPT] })
})

test.each([
  ['a shim whose script is gone', 'codex', { [SHIM]: '"%dp0%\\gone.js" %*' }, SHIM],
  [
    'a program before its shim',
    'tool',
    { 'C:\\npm\\tool.cmd': '', 'C:\\npm\\tool.exe': '', 'C:\\npm\\tool.com': '' },
    'C:\\npm\\tool.exe',
  ],
  ['a name with its extension', 'tool.exe', { 'C:\\nodejs\\tool.exe': '' }, 'C:\\nodejs\\tool.exe'],
  ['a path only where it points', 'D:\\x\\tool', { 'C:\\npm\\tool.exe': '', 'D:\\x\\tool.exe': '' }, 'D:\\x\\tool.exe'],
  ['nothing', 'tool', {}, 'tool'],
])('finds %s', (_, command, files: Record<string, string>, file) => {
  expect(resolveCommand(command, windows(files))).toEqual({ file, prefix: [] })
})

test('finds the Codex of the desktop application, whose place can be set', () => {
  const env = { USERPROFILE: 'C:\\Users\\ada', TOLVANE_CODEX_PATH: 'D:\\codex.exe' }
  const first = 'C:\\Users\\ada\\.codex\\.sandbox-bin\\codex.exe'
  const second = 'C:\\Users\\ada\\.codex\\plugins\\.plugin-appserver\\codex.exe'
  const found = (...files: string[]) =>
    resolveCommand('codex', windows(Object.fromEntries(files.map((file) => [file, ''])), env)).file
  expect(found(second)).toBe(second)
  expect(found(second, first)).toBe(first)
  expect(found(second, first, 'D:\\codex.exe')).toBe('D:\\codex.exe')
  expect(found(second, first, 'D:\\codex.exe', 'C:\\npm\\codex.exe')).toBe('C:\\npm\\codex.exe')
})

test('elsewhere the system finds the command itself', () => {
  const host = { ...windows({ [SHIM]: '' }), platform: 'linux' as const }
  expect(resolveCommand('codex', host)).toEqual({ file: 'codex', prefix: [] })
  expect(describeResolution('codex', host)).toBeNull()
})

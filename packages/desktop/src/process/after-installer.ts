/**
 * The command that runs the installer, which the user can see and has to go through, and the application's own command when
 * it has ended, whatever came of it.
 */
export function afterInstaller(installer: string, ownCommand: readonly string[]): string[] {
  if (process.platform === 'win32') {
    const quoted = ownCommand.map((word) => `"${word}"`).join(' ')
    return ['cmd', '/d', '/s', '/c', `"start "" /wait "${installer}" & start "" ${quoted}"`]
  }
  const run = process.platform === 'darwin' ? 'open -W "$0"' : '"$0"'
  return ['/bin/sh', '-c', `${run}; exec "$@"`, installer, ...ownCommand]
}

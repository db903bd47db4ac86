/** The program and arguments that started this process, but for those that the user gave. */
export function ownCommand(): string[] {
  return [process.execPath, ...process.execArgv, ...process.argv.slice(1, 2)]
}

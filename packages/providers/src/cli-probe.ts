import { tmpdir } from 'node:os'
import type { CliSpec } from './cli-spec.ts'
import { describeResolution } from './command-resolution.ts'
import { type ProcessResult, run } from './process-runner.ts'
import type { AvailabilityReport } from './provider.ts'

const PROBE_TIMEOUT_MS = 15_000

/** Whether the agent is installed and, where it can be asked, signed in. Never fails. */
export async function probeAgent(spec: CliSpec): Promise<AvailabilityReport> {
  const ask = (args: readonly string[]) =>
    run(spec.command, args, { timeoutMs: PROBE_TIMEOUT_MS, cwd: tmpdir(), env: spec.env })
  try {
    const installed = await ask(['--version'])
    if (installed.code !== 0) return unavailable(`\`${spec.command} --version\` exited ${installed.code}.`)
    const version = firstLine(installed.stdout)
    if (isOlder(version, spec.oldestVersion)) {
      return unavailable(
        `${version} is too old. TolvaneMail needs ${spec.oldestVersion} or later. Update it the way you installed it.`,
      )
    }
    if (!spec.availabilityArgs) return { available: true, detail: version }
    return signInReport(version, spec.command, await ask(spec.availabilityArgs))
  } catch (error) {
    return unavailable(`${startFailure(spec.command, error)} ${setupHint(spec)}`)
  }
}

export function setupHint(spec: CliSpec): string {
  return spec.setupHint ?? 'Install it and sign in.'
}

function signInReport(version: string, command: string, { stdout, stderr, code, timedOut }: ProcessResult) {
  const name = version || command
  if (timedOut) {
    return unavailable(`${name} is installed, but its sign-in check did not finish. Choose Connect Codex to try again.`)
  }
  const status = lastLine(stdout === '' ? stderr : stdout)
  if (code !== 0) {
    const sentence = `${name} is installed but not connected. Choose Connect Codex to sign in with ChatGPT.`
    return unavailable(status === '' ? sentence : `${sentence} ${status}`)
  }
  return { available: true, detail: [version, status].filter((part) => part !== '').join(' · ') }
}

function startFailure(command: string, error: unknown): string {
  const resolution = describeResolution(command)
  if (resolution === null) return `\`${command}\` is not on PATH.`
  return `\`${command}\` was found but could not be run. ${resolution} ${(error as Error).message}.`
}

function unavailable(reason: string): AvailabilityReport {
  return { available: false, reason }
}

/** A version that can't be read may well be newer than we know. */
function isOlder(version: string, oldest: string): boolean {
  const number = /\d+\.\d+\.\d+/.exec(version)?.[0]
  return number !== undefined && number.localeCompare(oldest, 'en', { numeric: true }) < 0
}

function firstLine(output: string): string {
  return output.trim().split(/\r?\n/, 1)[0]
}

/** Warnings come before what was asked for. */
function lastLine(output: string): string {
  return output.trim().split(/\r?\n/).at(-1) ?? ''
}

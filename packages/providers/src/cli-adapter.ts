import { tmpdir } from 'node:os'
import { setTimeout as sleep } from 'node:timers/promises'
import { completion } from './cli-completion.ts'
import { probeAgent, setupHint } from './cli-probe.ts'
import type { CliSpec } from './cli-spec.ts'
import { browserEnv, type ProcessResult, run } from './process-runner.ts'
import type { AvailabilityReport, CompletionRequest, CompletionResult, ProviderAdapter } from './provider.ts'
import { isWorthOneRetry, LimitExhaustedError, ProviderError, SignedOutError } from './provider-errors.ts'

export const AVAILABILITY_TTL_MS = 60_000
const SIGN_IN_TIMEOUT_MS = 300_000
const RETRY_DELAY_MS = 2_000
/** Only its being answered matters. */
const TRIAL: CompletionRequest = {
  system: '',
  messages: [{ role: 'user', content: 'Reply with OK.' }],
  timeoutMs: 60_000,
}

/** Serves completions through a subscription's command-line agent, one process for each. */
export class CliAdapter implements ProviderAdapter {
  readonly id: string
  readonly kind = 'cli'
  readonly model: string
  readonly #spec: CliSpec
  #report: { readonly value: AvailabilityReport; readonly takenAt: number } | null = null
  #probe: Promise<AvailabilityReport> | null = null
  #connecting: Promise<AvailabilityReport> | null = null
  #signInProcess: AbortController | null = null
  /** As the last call showed. Codex itself goes on saying "Logged in" when its sign-in has expired. */
  #isSignedOut = false

  constructor(id: string, spec: CliSpec) {
    this.id = id
    this.model = spec.model
    this.#spec = spec
  }

  /** Asked before every pass and by every screen that lists routes, so one probe answers for a minute. */
  async available(): Promise<AvailabilityReport> {
    if (this.#report && performance.now() - this.#report.takenAt < AVAILABILITY_TTL_MS) return this.#report.value
    return this.#probe ?? this.#startProbe()
  }

  /**
   * Lets the agent sign the user in, in the browser, and proves it. No password or token passes through here. Who asks
   * again meanwhile joins the same sign-in, because a second one would end it. That is what `startsAgain` is for: the tab in
   * the browser may be closed.
   */
  connect({ startsAgain = false } = {}): Promise<AvailabilityReport> {
    if (startsAgain) this.#signInProcess?.abort()
    this.#connecting ??= this.#connect().finally(() => {
      this.#connecting = null
    })
    return this.#connecting
  }

  async complete(request: CompletionRequest): Promise<CompletionResult> {
    try {
      return await this.#attempt(request)
    } catch (error) {
      if (!isWorthOneRetry(error)) throw error
      console.warn(`[${this.id}] ${(error as ProviderError).message} — retrying once`)
    }
    await sleep(this.#spec.retryDelayMs ?? RETRY_DELAY_MS)
    return this.#attempt(request)
  }

  async #attempt(request: CompletionRequest): Promise<CompletionResult> {
    try {
      const result = await completion(this.id, this.#spec, request)
      this.#noteSignedOut(false)
      return result
    } catch (error) {
      if (error instanceof SignedOutError) this.#noteSignedOut(true)
      if (error instanceof LimitExhaustedError) this.#noteSignedOut(false) // Only who is signed in has a limit.
      throw error
    }
  }

  #noteSignedOut(isSignedOut: boolean): void {
    if (isSignedOut === this.#isSignedOut) return
    this.#isSignedOut = isSignedOut
    this.#report = null
  }

  #startProbe(): Promise<AvailabilityReport> {
    const probe = this.#ask().then((value) => {
      // A newer probe knows better.
      if (this.#probe === probe) {
        this.#probe = null
        this.#report = { value, takenAt: performance.now() }
      }
      return value
    })
    this.#probe = probe
    return probe
  }

  async #ask(): Promise<AvailabilityReport> {
    const report = await probeAgent(this.#spec)
    if (!report.available || !this.#isSignedOut) return report
    await this.#attempt(TRIAL).catch(() => {}) // The user may have signed in elsewhere.
    return this.#isSignedOut ? { available: false, reason: this.#spec.signInAgain } : report
  }

  async #connect(): Promise<AvailabilityReport> {
    const { connectArgs } = this.#spec
    if (!connectArgs) {
      throw this.#failure(`${this.id} cannot be connected from inside TolvaneMail. Use its own sign-in flow.`)
    }
    this.#report = null
    const { code, timedOut } = await this.#signIn(connectArgs)
    if (timedOut) {
      const message = 'Codex sign-in did not finish. Choose Connect Codex to try again, or run `codex login`.'
      throw this.#failure(message, { transient: true })
    }
    if (code !== 0) {
      throw this.#failure(
        `Codex sign-in exited ${code}. Its output was not copied into TolvaneMail because provider diagnostics can ` +
          'contain account data. Run `codex login` in a terminal to see the original detail, then try again here.',
      )
    }
    // Not `available`: a probe that began before the sign-in ended would say that nobody is signed in.
    const report = await this.#startProbe()
    if (report.available) return report
    throw this.#failure(report.reason ?? 'Codex sign-in finished, but the connection could not be verified.')
  }

  async #signIn(args: readonly string[]): Promise<ProcessResult> {
    const { command, env } = this.#spec
    this.#signInProcess = new AbortController()
    const { signal } = this.#signInProcess
    const options = {
      timeoutMs: SIGN_IN_TIMEOUT_MS,
      cwd: tmpdir(),
      env: { ...browserEnv(), ...env },
      opensBrowser: true,
      signal,
    }
    try {
      return await run(command, args, options)
    } catch (error) {
      if (signal.aborted) return this.#signIn(args)
      throw this.#failure(`${(error as Error).message}. ${setupHint(this.#spec)}`, { cause: error })
    }
  }

  #failure(message: string, { transient = false, cause }: { transient?: boolean; cause?: unknown } = {}) {
    return new ProviderError(this.id, message, { transient, cause })
  }
}

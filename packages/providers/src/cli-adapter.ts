import { readFile, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { isLimitExhausted, parseUsage, unwrapEnvelope } from './cli-answer.ts'
import { probeAgent, setupHint } from './cli-probe.ts'
import { promptText } from './cli-prompt.ts'
import { buildArgs, type CliSpec } from './cli-spec.ts'
import { extractJson } from './extract-json.ts'
import { type ProcessResult, run } from './process-runner.ts'
import type { AvailabilityReport, CompletionRequest, CompletionResult, ProviderAdapter } from './provider.ts'
import { isWorthOneRetry, LimitExhaustedError, ProviderError, SchemaViolationError } from './provider-errors.ts'
import { withScratchFolder } from './scratch-folder.ts'

export const AVAILABILITY_TTL_MS = 60_000
const SIGN_IN_TIMEOUT_MS = 300_000
const RETRY_DELAY_MS = 2_000

/** Serves completions through a subscription's command-line agent, one process for each. */
export class CliAdapter implements ProviderAdapter {
  readonly id: string
  readonly kind = 'cli'
  readonly model: string
  readonly #spec: CliSpec
  #report: { readonly value: AvailabilityReport; readonly takenAt: number } | null = null
  #probe: Promise<AvailabilityReport> | null = null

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

  /** Lets the agent sign the user in, in the browser, and proves it. No password or token passes through here. */
  async connect(): Promise<AvailabilityReport> {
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

  async complete(request: CompletionRequest): Promise<CompletionResult> {
    const attempt = () => withScratchFolder((folder) => this.#attempt(request, folder))
    try {
      return await attempt()
    } catch (error) {
      if (!isWorthOneRetry(error)) throw error
      console.warn(`[${this.id}] ${(error as ProviderError).message} — retrying once`)
    }
    await sleep(this.#spec.retryDelayMs ?? RETRY_DELAY_MS)
    return attempt()
  }

  #startProbe(): Promise<AvailabilityReport> {
    const probe = probeAgent(this.#spec).then((value) => {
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

  async #signIn(args: readonly string[]): Promise<ProcessResult> {
    const { command, env } = this.#spec
    try {
      return await run(command, args, { timeoutMs: SIGN_IN_TIMEOUT_MS, cwd: tmpdir(), env })
    } catch (error) {
      throw this.#failure(`${(error as Error).message}. ${setupHint(this.#spec)}`, { cause: error })
    }
  }

  async #attempt(request: CompletionRequest, folder: string): Promise<CompletionResult> {
    const spec = this.#spec
    const startedAt = performance.now()
    const schemaFile = join(folder, 'schema.json')
    const outFile = join(folder, 'out.txt')
    if (request.schema) await writeFile(schemaFile, JSON.stringify(request.schema))

    const ended = await run(spec.command, buildArgs(spec, { schemaFile, outFile }, request.schema !== undefined), {
      timeoutMs: request.timeoutMs ?? spec.timeoutMs,
      cwd: spec.cwd ?? folder,
      env: spec.env,
      stdin: promptText(request, spec.schemaInPrompt),
    })
    this.#refuseFailedRun(ended)

    const raw = spec.resultFrom === 'file' ? await readFile(outFile, 'utf8').catch(() => '') : ended.stdout
    const text = spec.unwrap ? unwrapEnvelope(raw.trim(), spec.unwrap) : raw.trim()
    if (text === '') throw this.#failure(`\`${spec.command}\` produced no output.`, { transient: true })
    return {
      value: request.schema ? this.#parsed(text) : { text },
      text,
      usage: parseUsage(spec.parseEvents, ended.stdout),
      costCents: null,
      provider: this.id,
      model: this.model,
      durationMs: Math.round(performance.now() - startedAt),
    }
  }

  /** The run's output goes into no message: it can quote the mail that was sent to the model. */
  #refuseFailedRun({ stdout, stderr, code, timedOut }: ProcessResult): void {
    const { command } = this.#spec
    if (timedOut) {
      const message =
        `\`${command}\` did not finish in time. Under a subscription this is usually a rate-limit stall; ` +
        'the request can be retried later or routed to the API.'
      throw this.#failure(message, { transient: true })
    }
    if (code === 0) return
    if (isLimitExhausted(stderr || stdout)) {
      throw new LimitExhaustedError(this.id, 'usage limit detected in provider output')
    }
    throw this.#failure(
      `\`${command}\` exited ${code}. Its output was not retained because this request contains email content. ` +
        'Check the provider connection and retry.',
    )
  }

  #parsed(answer: string): unknown {
    try {
      return JSON.parse(extractJson(answer))
    } catch {
      throw new SchemaViolationError(this.id)
    }
  }

  #failure(message: string, { transient = false, cause }: { transient?: boolean; cause?: unknown } = {}) {
    return new ProviderError(this.id, message, { transient, cause })
  }
}

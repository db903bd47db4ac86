import { readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { parseUsage, refusalOf, unwrapEnvelope } from './cli-answer.ts'
import { promptText, withoutHiddenSigns } from './cli-prompt.ts'
import { buildArgs, type CliSpec } from './cli-spec.ts'
import { extractJson } from './extract-json.ts'
import { type ProcessResult, run } from './process-runner.ts'
import type { CompletionRequest, CompletionResult } from './provider.ts'
import {
  LimitExhaustedError,
  ProviderError,
  SchemaViolationError,
  SignedOutError,
  TimeOutError,
} from './provider-errors.ts'
import { withScratchFolder } from './scratch-folder.ts'

/** Runs the agent once for one request, in a scratch folder of its own. `id` names the route in errors and results. */
export function completion(id: string, spec: CliSpec, request: CompletionRequest): Promise<CompletionResult> {
  return withScratchFolder(async (folder) => {
    const startedAt = performance.now()
    const schemaFile = join(folder, 'schema.json')
    const outFile = join(folder, 'out.txt')
    if (request.schema) await writeFile(schemaFile, JSON.stringify(request.schema))

    const ended = await run(spec.command, buildArgs(spec, { schemaFile, outFile }, request.schema !== undefined), {
      timeoutMs: request.timeoutMs ?? spec.timeoutMs,
      cwd: spec.cwd ?? folder,
      env: spec.env,
      stdin: promptText(request, spec),
    })
    refuseFailedRun(id, spec, ended)

    const raw = spec.resultFrom === 'file' ? await readFile(outFile, 'utf8').catch(() => '') : ended.stdout
    const text = withoutHiddenSigns(spec.unwrap ? unwrapEnvelope(raw.trim(), spec.unwrap) : raw.trim())
    if (text === '') throw new ProviderError(id, `\`${spec.command}\` produced no output.`, { transient: true })
    return {
      value: request.schema ? parsed(id, text) : { text },
      text,
      usage: parseUsage(spec.parseEvents, ended.stdout),
      costCents: null,
      provider: id,
      model: spec.model,
      durationMs: Math.round(performance.now() - startedAt),
    }
  })
}

/** The run's output goes into no message: it can quote the mail that was sent to the model. */
function refuseFailedRun(id: string, spec: CliSpec, { stdout, code, timedOut }: ProcessResult): void {
  if (timedOut) {
    const message =
      `\`${spec.command}\` did not finish in time. Under a subscription this is usually a rate-limit stall; ` +
      'the request can be retried later or routed to the API.'
    throw new TimeOutError(id, message, { transient: true })
  }
  if (code === 0) return
  const refusal = refusalOf(spec.parseEvents, stdout)
  if (refusal === 'usage limit') throw new LimitExhaustedError(id, 'usage limit detected in provider output')
  if (refusal === 'signed out') throw new SignedOutError(id, spec.signInAgain, { transient: false })
  const message =
    `\`${spec.command}\` exited ${code}. Its output was not retained because this request contains email content. ` +
    'Check the provider connection and retry.'
  throw new ProviderError(id, message, { transient: false })
}

function parsed(id: string, answer: string): unknown {
  try {
    return JSON.parse(extractJson(answer))
  } catch {
    throw new SchemaViolationError(id)
  }
}

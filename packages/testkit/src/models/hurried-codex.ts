import { CliAdapter } from '@tolvane/providers/cli-adapter.ts'
import { CODEX_SPEC } from '@tolvane/providers/cli-spec.ts'
import type { CompletionRequest } from '@tolvane/providers/provider.ts'

/** The route to Codex, which waits for an answer no longer than a test wants, and not at all before it tries again. */
export class HurriedCodex extends CliAdapter {
  /** Undefined: as long as always. */
  timeoutMs: number | undefined

  constructor() {
    super('codex-cli', { ...CODEX_SPEC, retryDelayMs: 0 })
  }

  override complete(request: CompletionRequest) {
    return super.complete({ ...request, timeoutMs: this.timeoutMs })
  }
}

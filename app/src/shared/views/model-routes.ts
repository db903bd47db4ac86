/** Which model serves an agent's stage. */
export interface ProviderRoute {
  readonly stage: string
  readonly stageName: string
  readonly why: string
  /** "jev-hybrid": Jev assists the stage. */
  readonly target: 'api' | 'codex-cli' | 'claude-cli' | 'jev-hybrid'
  readonly kind: 'api' | 'cli'
  readonly model: string
  readonly available: boolean
  readonly reason?: string
  readonly detail?: string
}

/** The one route whose sign-in a window may start. */
export type AiProviderTarget = 'codex-cli'

export interface ProviderCheckView {
  readonly ok: boolean
  /** A sentence either way. */
  readonly message: string
}

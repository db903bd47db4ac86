import type { IsoTime } from './values.ts'

export interface AgentConfig {
  readonly id: string
  readonly name: string
  readonly tagline?: string
  readonly enabled: boolean
  /** It works on new mail unasked. */
  readonly runsAutomatically: boolean
  readonly autonomy: Autonomy
  /** 0 to 1. Below it, the agent holds back what it made. */
  readonly confidenceFloor: number
  readonly reviewHorizonDays: number
}

export type Autonomy = 'suggest' | 'draft' | 'auto_low_risk'

/** A level that stands here can't be chosen; the sentence says why. */
export interface AutonomyAvailability {
  readonly unavailable: { readonly [Level in Autonomy]?: string }
}

/** What an agent is doing right now. */
export interface AgentActivity {
  readonly agent: string
  /** Who started it: the user, or one of the unattended runs. */
  readonly trigger: 'you' | 'sync' | 'brief' | 'startup'
  readonly phase: AgentPhase
  readonly done: number
  /** 0 while the run can't say: show no fraction then. */
  readonly total: number
  /** The thread it works on. A mail's subject, so it never goes into the log. */
  readonly subject: string | null
  readonly startedAt: IsoTime
  /** Tells slow from stuck. */
  readonly changedAt: IsoTime
}

export type AgentPhase = 'reading' | 'thinking' | 'saving' | 'finished'

export interface AgentStats {
  readonly agent: string
  readonly model: string
  /** The share of good verdicts, 0 to 1, in the last 30 days. */
  readonly agreementRate: number | null
  readonly judged: number
  /** What it looked at today, and what came of it. */
  readonly processedToday: number
  readonly outputToday: number
  /** What waits in its own queue. */
  readonly outstanding: number
  readonly actionsToday: number
  readonly lastActiveAt?: IsoTime
  /** Threads that the Reviewer has left to the user. */
  readonly heldOpen: number
  readonly disagreements: readonly { readonly summary: string; readonly ruleWritten: boolean }[]
}

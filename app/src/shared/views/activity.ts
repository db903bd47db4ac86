import type { IsoTime, Verdict } from './values.ts'

/** One entry of the journal. */
export interface ActivityItem {
  readonly id: string
  /** An agent's id, or "system" for what the user and the application did. */
  readonly agent: string
  readonly type: string
  readonly summary: string
  readonly confidence?: number
  /** The mailbox itself was changed. */
  readonly hasSideEffect: boolean
  readonly createdAt: IsoTime
  readonly undoneAt?: IsoTime
  readonly verdict?: Verdict
  readonly reversible: boolean
  /** A note given with the verdict "wrong" becomes a standing rule. */
  readonly noteBecomesRule: boolean
  /** What was recorded with the entry; it differs by `type`. */
  readonly payload: Readonly<Record<string, unknown>>
}

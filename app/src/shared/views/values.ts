/** A moment as ISO-8601 text in UTC, as the store writes it. */
export type IsoTime = string

/** A calendar day in the machine's own time zone: "2026-03-29". */
export type LocalDay = string

export interface AddressView {
  readonly name?: string
  readonly address?: string
}

export type Verdict = 'good' | 'wrong'

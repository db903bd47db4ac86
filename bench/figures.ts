/** Each `*.bench.ts` beside this file gives one group by default. `run.ts` finds them. */
export interface Group {
  readonly title: string
  /** `messages`: how many the store has, for a group that measures any number of them. */
  measure(messages: number): Promise<readonly Figure[]>
}

export interface Figure {
  readonly name: string
  readonly value: number
  readonly unit: string
  /** What the value should stay under. */
  readonly limit?: number
}

export function median(values: readonly number[]): number {
  return values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? Number.NaN
}

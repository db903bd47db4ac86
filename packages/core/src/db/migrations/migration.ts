export interface Migration {
  readonly id: number
  readonly name: string
  /** Frozen: it has run on people's machines and never runs there again. A change is a new migration at the end. */
  readonly sql: string
}

/** One queue of the Sorter: the threads of a branch, or of a vendor. */
export interface MailRoute {
  readonly kind: 'branch' | 'vendor'
  readonly name: string
}

/** Reads "branch:Harbour" or "vendor:Acme", whose name may hold colons too. Anything else is no route. */
export function parseMailRoute(text: string | undefined): MailRoute | undefined {
  const [, kind, name] = /^(branch|vendor):(.+)$/s.exec(text ?? '') ?? []
  return name ? { kind: kind as MailRoute['kind'], name } : undefined
}

import './Dot.css'

export interface DotProps {
  readonly color: string
  /** What the dot says, where no label beside it does. */
  readonly title?: string
}

export function Dot({ color, title }: DotProps) {
  if (!title) return <span className="ui-dot" style={{ background: color }} aria-hidden="true" />
  return <span className="ui-dot" style={{ background: color }} title={title} role="img" aria-label={title} />
}

import type { CSSProperties, ReactNode } from 'react'

export interface CardProps {
  /** Places the card. Its surface is the same everywhere, or comes from `style`. */
  readonly className?: string
  readonly style?: CSSProperties
  readonly children: ReactNode
}

export function Card({ className, style, children }: CardProps) {
  return (
    <section className={className} style={{ ...SURFACE, ...style }}>
      {children}
    </section>
  )
}

/** On the element itself, so that no class can repaint it by chance. */
const SURFACE: CSSProperties = {
  padding: '16px 18px',
  border: '1px solid var(--border-subtle)',
  borderRadius: 'var(--radius-2xl)',
  background: 'var(--surface-card)',
}

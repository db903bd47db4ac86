/** The colours of `tokens.css`, for code that chooses one. */
export const color = {
  /** The window. Windows are created with it, so nothing else shows before their page is drawn. */
  bg: 'var(--bg)',
  /** The sidebar. */
  surfacePanel: 'var(--surface-panel)',
  /** Cards, list rows, the status strip. */
  surfaceCard: 'var(--surface-card)',
  /** What stands out of a list: an unread row, a header while it is edited. */
  surfaceRaised: 'var(--surface-raised)',
  /** Fields and menus. */
  surfaceInput: 'var(--surface-input)',
  /** Where the user reads. */
  surfaceReading: 'var(--surface-reading)',
  /** The selected row, a pressed tab, an open menu. */
  surfaceActive: 'var(--surface-active)',

  /** Rules between rows. */
  borderSubtle: 'var(--border-subtle)',
  border: 'var(--border)',
  /** Under the pointer, or pressed. */
  borderStrong: 'var(--border-strong)',
  borderInput: 'var(--border-input)',

  text: 'var(--text)',
  /** Menu rows. */
  textBright: 'var(--text-bright)',
  /** Rows that are not the current one. */
  textMuted: 'var(--text-muted)',
  /** Counts and second lines. */
  textDim: 'var(--text-dim)',
  /** Group headings and metadata. Too faint for the active surface. */
  textFaint: 'var(--text-faint)',

  /** Links, focus, the one button that matters most. */
  accent: 'var(--accent)',
  accentHover: 'var(--accent-hover)',
  onAccent: 'var(--on-accent)',

  /** The user has to act. */
  decision: 'var(--decision)',
  /** A draft to approve. */
  draft: 'var(--draft)',
  /** Someone or something else has the matter. */
  waiting: 'var(--waiting)',
  /** Healthy: connected, usable, watched. */
  ok: 'var(--ok)',
  /** Degraded until the user mends it. */
  warn: 'var(--warn)',
  /** Destructive. */
  danger: 'var(--danger)',
} as const

/** A sidebar row stores the name, so it keeps its meaning when a colour changes. */
export const dotColor = {
  decision: color.decision,
  draft: color.draft,
  waiting: color.waiting,
  ok: color.ok,
  muted: color.textFaint,
} as const

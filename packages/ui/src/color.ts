const accent = '#84b6ec'
const decision = '#f27e72'

/**
 * The colours of `tokens.css` for code that chooses one. Style sheets name the role's property instead: `surfaceCard`
 * is `--surface-card` there.
 */
export const color = {
  /** The window. Windows are created with it, so nothing else shows before their page is drawn. */
  bg: '#131415',
  /** The sidebar. */
  surfacePanel: '#181a1c',
  /** Cards, list rows, the status strip. */
  surfaceCard: '#1d2023',
  /** What stands out of a list: an unread row, a header while it is edited. */
  surfaceRaised: '#212427',
  /** Fields and menus. */
  surfaceInput: '#23272a',
  /** Where the user reads. */
  surfaceReading: '#272b2f',
  /** The selected row, a pressed tab, an open menu. */
  surfaceActive: '#30353a',

  /** Rules between rows. */
  borderSubtle: '#292d31',
  border: '#3a4046',
  /** Under the pointer, or pressed. */
  borderStrong: '#59616a',
  borderInput: '#434a51',

  text: '#eef0f2',
  /** Menu rows. */
  textBright: '#d9dde1',
  /** Rows that are not the current one. */
  textMuted: '#bbc1c8',
  /** Counts and second lines. */
  textDim: '#a8afb7',
  /** Group headings and metadata. Too faint for the active surface. */
  textFaint: '#949ba3',

  /** Links, focus, the one button that matters most. */
  accent,
  accentHover: '#9dc6f4',
  onAccent: '#0d1a28',

  /** The user has to act. */
  decision,
  /** A draft to approve. */
  draft: accent,
  /** Someone or something else has the matter. */
  waiting: '#e3b261',
  /** Healthy: connected, usable, watched. */
  ok: '#78c596',
  /** Degraded until the user mends it. */
  warn: decision,
  /** Destructive. */
  danger: decision,
} as const

/** A sidebar row stores the name, so it keeps its meaning when a colour changes. */
export const dotColor = {
  decision: color.decision,
  draft: color.draft,
  waiting: color.waiting,
  ok: color.ok,
  muted: color.textFaint,
} as const

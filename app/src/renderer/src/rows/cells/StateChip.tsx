import './StateChip.css'

const CHIPS = {
  awaiting: { label: 'AWAITING YOU', tone: 'accent', isFilled: true },
  filed: { label: 'agent filed', tone: 'default', isFilled: false },
  waiting: { label: 'waiting on others', tone: 'waiting', isFilled: false },
  done: { label: 'done', tone: 'default', isFilled: false },
  untracked: { label: 'untracked', tone: 'default', isFilled: false },
  held: { label: 'HELD', tone: 'waiting', isFilled: true },
  safety: { label: 'SAFETY', tone: 'decision', isFilled: true },
} as const

export type ChipState = keyof typeof CHIPS

/** Only what asks something of the user has a colour. The rest is told apart by its words. */
export function StateChip({ state }: { readonly state: ChipState }) {
  const { label, tone, isFilled } = CHIPS[state]
  return (
    <span className="chip row-swap-chip" data-tone={tone} data-filled={isFilled}>
      {label}
    </span>
  )
}

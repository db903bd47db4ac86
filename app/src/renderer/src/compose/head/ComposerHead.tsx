import type { ComposeDraftView } from '#shared/views/compose.ts'
import { Pill } from '../../components/Pill.tsx'
import { QuietButton } from '../../components/QuietButton.tsx'
import { composerTitle } from '../mode-words.ts'

export interface ComposerHeadProps {
  readonly draft: Pick<ComposeDraftView, 'mode' | 'origin'>
  readonly dirty: boolean
  readonly hasError: boolean
  /** Null in the draft's own window. */
  readonly onPopOut: (() => void) | null
  readonly onMinimize: () => void
}

/** What is being written, whether it is safe, and the ways out. */
export function ComposerHead({ draft, dirty, hasError, onPopOut, onMinimize }: ComposerHeadProps) {
  const saved = !dirty ? 'Saved locally' : hasError ? 'Not saved' : 'Saving…'
  const Title = onPopOut ? 'h2' : 'h1'
  return (
    <header className="composer__head">
      <Title className="composer__title">{composerTitle(draft.mode)}</Title>
      {draft.origin !== 'human' && <Pill tone="accent">AI suggestion</Pill>}
      <span className="composer__saved" data-state={dirty && hasError ? 'failed' : 'fine'}>
        {saved}
      </span>
      {onPopOut && <QuietButton onClick={onPopOut}>Pop out</QuietButton>}
      <QuietButton onClick={onMinimize}>Minimize</QuietButton>
    </header>
  )
}

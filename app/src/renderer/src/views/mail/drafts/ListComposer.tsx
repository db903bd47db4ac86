import type { KeyboardEvent } from 'react'
import { Composer } from '../../../compose/Composer.tsx'
import { useFocusHome } from '../pane/use-focus-home.ts'
import { draftClosed, draftSent } from '../state/draft-transitions.ts'
import type { InboxState } from '../state/inbox-state.ts'
import type { Update } from '../state/list-transitions.ts'
import './ListComposer.css'

export interface ListComposerProps {
  readonly composer: NonNullable<InboxState['composer']>
  readonly update: Update
  readonly onChanged: () => void
  /** Has the focus when the composer goes. */
  readonly home: () => HTMLElement | null
}

/** The draft that was opened in the list of drafts, at the foot of the list. */
export function ListComposer({ composer, update, onChanged, home }: ListComposerProps) {
  const { draftId, autoFocus, key } = composer
  useFocusHome(home, draftId)
  const close = () => update(draftClosed(draftId))
  const press = ({ key, nativeEvent }: KeyboardEvent) => {
    if (key === 'Escape' && !nativeEvent.isComposing) close()
  }
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears what the composer leaves over
    <div className="list-composer" onKeyDown={press}>
      <Composer
        key={draftId}
        draftId={draftId}
        autoFocus={autoFocus}
        focusKey={key}
        onClose={close}
        onChanged={onChanged}
        onSent={(line) => update(draftSent(draftId, line))}
      />
    </div>
  )
}

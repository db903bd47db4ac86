import { useEffect, useLayoutEffect, useMemo, useRef, useSyncExternalStore } from 'react'
import { usePolling } from '../../hooks/use-polling.ts'
import type { ScreenState } from './draft-on-screen.ts'
import { type ComposeCallbacks, type OpenDraft, openDraft } from './open-draft.ts'

const FOLLOW_MS = 1000

/** What a composer draws, and what it can do with it. The functions are always the same ones. */
export type ComposeDraft = ScreenState & Omit<OpenDraft, 'screen' | 'open' | 'follow'>

/**
 * The draft that a composer shows: loads it, saves what is typed, sends it and follows the send.
 *
 *     const draft = useComposeDraft(draftId, { onChanged, onSent })
 *     if (!draft.draft) return draft.error ? <Problem text={draft.error} onRetry={draft.load} /> : <Opening />
 *     const isLocked = draft.draft.state !== 'editing'
 *     <textarea value={draft.editor.bodyText} disabled={isLocked} readOnly={draft.sending} onBlur={draft.flush}
 *       onChange={({ target }) => draft.change('bodyText', target.value)} />
 *
 * Typing is saved by itself, and no save touches a field: as long as the elements stay, so do the caret, what an input method
 * is composing, and Ctrl+Z. Nothing that is called here fails; what goes wrong stands in `error`.
 *
 * What depends on no draft in particular is decided in `compose/rules`, without a window or a clock.
 */
export function useComposeDraft(draftId: string, callbacks: ComposeCallbacks): ComposeDraft {
  const opened = useMemo(() => openDraft(draftId), [draftId])
  const latestCallbacks = useRef(callbacks) // the last save ends when the composer has gone, and tells them too
  useLayoutEffect(() => {
    latestCallbacks.current = callbacks
  })
  useEffect(() => opened.open(() => latestCallbacks.current), [opened])
  const state = useSyncExternalStore(opened.screen.subscribe, () => opened.screen.state)
  usePolling(state.isFollowed ? FOLLOW_MS : null, opened.follow)
  return { ...opened, ...state }
}

/*
 * Draws what the picker has found: nothing while it is idle, a line of status when there are no
 * threads, and otherwise a list of options. Keys arrive through the text box, which changes
 * `highlighted`; the pointer changes it here, and a press hands the thread to `onPick`.
 */
import { useLayoutEffect, useRef } from 'react'
import type { Mentionable } from '../conversation/mentions.ts'
import type { ThreadPicker } from './use-thread-picker.ts'
import './ThreadPicker.css'

export interface ThreadPickerListProps {
  readonly id: string
  /**
   * The box names the highlighted option by this same function, so both sides must count places
   * alike.
   */
  readonly optionId: (place: number) => string
  readonly picker: ThreadPicker
  readonly onPick: (thread: Mentionable) => void
}

/** The threads to choose from. The focus stays in the box, whose keys choose among them. */
export function ThreadPickerList({ id, optionId, picker, onPick }: ThreadPickerListProps) {
  const { status, threads, highlighted, highlight } = picker
  const list = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    // The children are looked up by place, so the list may hold nothing but options. `nearest`
    // scrolls only when the option isn't fully in view.
    list.current?.children[highlighted]?.scrollIntoView({ block: 'nearest' })
  }, [highlighted])
  if (status === 'idle') return null
  // Threads take precedence over the status: if there are some, they are shown even while loading.
  if (threads.length === 0) {
    return (
      <p className="thread-picker thread-picker__line" role="status">
        {status === 'loading' && 'Finding email threads…'}
        {status === 'error' && 'Could not load emails. Try typing a different search after @.'}
        {status === 'ready' && 'No matching email threads. Type a subject or sender after @.'}
      </p>
    )
  }
  return (
    <div ref={list} id={id} className="thread-picker" role="listbox" aria-label="Threads to bring in">
      {threads.map((thread, place) => (
        // biome-ignore lint/a11y/useFocusableInteractive: the box has the focus, and its keys choose
        <div
          key={thread.threadId}
          id={optionId(place)}
          className="thread-picker__thread"
          role="option"
          aria-selected={place === highlighted}
          dir="auto"
          onPointerMove={() => place !== highlighted && highlight(place)}
          onMouseDown={(event) => {
            // Pressing the mouse would move the focus before a click arrives, so both this and the
            // choice happen on the way down.
            event.preventDefault() // keeps the focus in the box
            onPick(thread)
          }}
        >
          {thread.subject}
        </div>
      ))}
    </div>
  )
}

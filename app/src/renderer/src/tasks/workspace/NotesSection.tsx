/*
 * Lists a task's progress notes and offers a field for the next one. The notes and the draft both
 * belong to the parent: typing and adding are reported through callbacks, and nothing is cleared
 * or appended here. A finished task still takes notes, under other words.
 */
import { type KeyboardEvent, useRef } from 'react'
import type { TaskNoteView } from '#shared/views/tasks.ts'
import { Button } from '../../components/Button.tsx'
import { dialogInput } from '../../components/dialog/Field.tsx'
import { formatWhen } from '../../components/format-when.ts'
import { TextArea } from '../../components/TextArea.tsx'
import { Section } from './Section.tsx'
import './NotesSection.css'

export interface NotesSectionProps {
  /** The oldest first. */
  readonly notes: readonly TaskNoteView[]
  /**
   * Changes the wording only. The field stays open for a closing note.
   */
  readonly isDone: boolean
  /** The one that is being written. */
  readonly text: string
  /**
   * Holds back the button and not the field, so the next words can be typed while a note is on its
   * way.
   */
  readonly isBusy: boolean
  readonly onChange: (text: string) => void
  /**
   * By keys this is called whatever `isBusy` and the text are. Only the button waits for both.
   */
  readonly onAdd: () => void
}

export function NotesSection({ notes, isDone, text, isBusy, onChange, onAdd }: NotesSectionProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const words = isDone ? CLOSING : WORKING
  const press = (event: KeyboardEvent) => {
    // A plain Enter stays a line break. While an input method is composing, Enter picks a
    // candidate, so it must not send the note.
    if (event.key !== 'Enter' || !(event.ctrlKey || event.metaKey) || event.nativeEvent.isComposing) return
    event.preventDefault()
    // A key held down repeats its event. Only the first adds a note, but the default is prevented
    // for the repeats as well.
    if (!event.repeat) onAdd()
  }
  return (
    <Section
      title="Progress notes"
      about={words.about}
      aside={<span className="task-notes__count">{notes.length}</span>}
    >
      {notes.length > 0 && (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: by keys it scrolls only while it has the focus
        <ol className="task-notes" tabIndex={0} aria-label="Progress notes, the newest first">
          {notes.toReversed().map(({ id, body, createdAt }) => (
            <li key={id}>
              <time dateTime={createdAt}>{formatWhen(createdAt)}</time>
              <p className="selectable" dir="auto">
                {body}
              </p>
            </li>
          ))}
        </ol>
      )}
      <div className="task-notes__new">
        <TextArea
          inputRef={field}
          className={dialogInput}
          aria-label="New progress note"
          dir="auto"
          rows={3}
          placeholder={words.placeholder}
          value={text}
          onChange={onChange}
          onKeyDown={press}
        />
        <Button disabled={isBusy || text.trim() === ''} focusableWhenDisabled title="Ctrl+Enter" onClick={onAdd}>
          Add note
        </Button>
      </div>
    </Section>
  )
}

/**
 * Stands below the component that uses it, which works because it is read at render, after the
 * module has run.
 */
const WORKING = {
  about: 'Append updates without erasing how the work got here.',
  placeholder: 'Add an update, decision, result, or blocker',
}
const CLOSING = {
  about: 'Add a closing note or record what happened.',
  placeholder: 'Add a closing note or final result',
}

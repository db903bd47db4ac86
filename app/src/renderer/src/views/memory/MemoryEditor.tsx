/*
 * Draws a text field with Save and Cancel, and keeps no text of its own. Typed text goes out
 * through onType and comes back as the draft, so the caller owns it and decides when the editor
 * closes.
 */
import { useRef } from 'react'
import { Button } from '../../components/Button.tsx'
import { dialogInput } from '../../components/dialog/Field.tsx'
import { TextArea } from '../../components/TextArea.tsx'
import './MemoryEditor.css'

export interface MemoryEditorProps {
  readonly draft: string
  readonly onType: (draft: string) => void
  /**
   * Out of reach while the draft is blank: white space alone disables the button.
   */
  readonly onSave: () => void
  readonly onCancel: () => void
}

/** Stands in the place of the statement that it corrects. */
export function MemoryEditor({ draft, onType, onSave, onCancel }: MemoryEditorProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  return (
    <div className="memory-editor">
      <TextArea
        inputRef={field}
        className={`${dialogInput} selectable`}
        rows={2}
        dir="auto"
        aria-label="Edit memory statement"
        value={draft}
        onChange={onType}
      />
      <div className="memory-editor__actions">
        <Button tone="primary" disabled={draft.trim() === ''} onClick={onSave}>
          Save
        </Button>
        <Button onClick={onCancel}>Cancel</Button>
      </div>
    </div>
  )
}

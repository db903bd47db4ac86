import { useEffect, useId, useRef, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { dialogInput } from '../../components/dialog/Field.tsx'
import { TextArea } from '../../components/TextArea.tsx'
import './FeedbackNote.css'

export interface FeedbackNoteProps {
  /** The verdict is on its way. */
  readonly saving: boolean
  /** Something else about the same record is. */
  readonly disabled: boolean
  /** False for what the assistant said: to correct that is no instruction about mail. */
  readonly becomesRule?: boolean
  readonly onSubmit: (note: string) => void
  readonly onCancel: () => void
}

const RULE = {
  why: 'What should it have done? This becomes a rule the Reviewer reads on its next pass, and rules override its own judgement — so leave it empty to record only that this was wrong.',
  example: 'Anything from a carrier about surcharges is a decision for me, never routed to Procurement first.',
}
const CORRECTION = {
  why: 'What did it get wrong? This is kept against its accuracy and nothing else — a correction to what Vesk said is not an instruction about your mail, so it writes no rule. Ask it again to put it right.',
  example: 'It read the deadline off the wrong message.',
}

/** Where the user says what an agent got wrong. The text goes with the box. */
export function FeedbackNote({ saving, disabled, becomesRule = true, onSubmit, onCancel }: FeedbackNoteProps) {
  const [text, setText] = useState('')
  const box = useRef<HTMLDivElement>(null)
  const field = useRef<HTMLTextAreaElement>(null)
  const whyId = useId()
  useEffect(() => {
    field.current?.focus() // the letters of the first words would else work the list behind
    box.current?.scrollIntoView({ block: 'nearest' })
  }, [])
  const writesRule = becomesRule && text.trim() !== ''
  const { why, example } = becomesRule ? RULE : CORRECTION
  return (
    <div ref={box} className="feedback-note">
      <p id={whyId}>{why}</p>
      <TextArea
        inputRef={field}
        className={`${dialogInput} selectable`}
        rows={2}
        aria-label="What was wrong"
        aria-describedby={whyId}
        placeholder={example}
        value={text}
        onChange={setText}
        onKeyDown={({ key, nativeEvent, currentTarget }) => {
          if (key !== 'Escape' || nativeEvent.isComposing) return
          if (text === '') onCancel()
          else currentTarget.closest<HTMLElement>('[tabindex]')?.focus() // the row, with all that was written
        }}
      />
      <div className="feedback-note__actions">
        <Button tone="primary" disabled={disabled} focusableWhenDisabled onClick={() => onSubmit(text)}>
          {saving ? 'Saving…' : writesRule ? 'Save rule' : 'Mark wrong, no rule'}
        </Button>
        <Button disabled={disabled} onClick={onCancel}>
          Cancel
        </Button>
        {!writesRule && <span className="feedback-note__effect">counts against its accuracy · writes no rule</span>}
      </div>
    </div>
  )
}

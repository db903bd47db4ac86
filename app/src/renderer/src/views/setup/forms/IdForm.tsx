import { type ReactNode, useEffect, useRef, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { useAction } from '../../../hooks/use-action.ts'
import { Field, type FieldProps } from './Field.tsx'
import './IdForm.css'

type Asked = Pick<FieldProps, 'label' | 'placeholder' | 'masked'>

export interface IdFormProps {
  readonly first: Asked
  readonly second: Asked
  readonly save: (first: string, second: string) => Promise<unknown>
  /** Ends when the screen knows it, and the form goes. */
  readonly onSaved: () => Promise<void>
  /** Stands beside the button that saves. */
  readonly otherButton?: ReactNode
  /** Where to find what is asked for. */
  readonly children: ReactNode
}

/** Takes the two texts by which a mail provider knows this application. They start empty, whatever is stored. */
export function IdForm({ first, second, save, onSaved, otherButton, children }: IdFormProps) {
  const [firstText, setFirstText] = useState('')
  const [secondText, setSecondText] = useState('')
  const { running, failure, run } = useAction<'save'>()
  const isSaving = running !== null
  const isIncomplete = firstText.trim() === '' || secondText.trim() === ''
  /** What is missing was refused, or else what the sentence names as the label does. */
  const isWrong = ({ label }: Asked, text: string) =>
    failure !== '' && (isIncomplete ? text.trim() === '' : failure.toLowerCase().includes(label.toLowerCase()))
  const form = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (failure) form.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  }, [failure])
  const submit = () =>
    run('save', async () => {
      await save(firstText, secondText)
      await onSaved()
    })
  return (
    <div ref={form} className="id-form">
      <Field
        {...first}
        value={firstText}
        isWrong={isWrong(first, firstText)}
        onChange={setFirstText}
        onSubmit={submit}
      />
      <Field
        {...second}
        value={secondText}
        isWrong={isWrong(second, secondText)}
        onChange={setSecondText}
        onSubmit={submit}
      />
      {failure && <ErrorNote>{failure}</ErrorNote>}
      <div className="id-form__buttons">
        <Button tone="primary" disabled={isSaving || isIncomplete} focusableWhenDisabled={isSaving} onClick={submit}>
          {isSaving ? 'Saving…' : 'Save and continue'}
        </Button>
        {otherButton}
      </div>
      {children}
    </div>
  )
}

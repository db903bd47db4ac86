import { Confirmation, type ConfirmationProps } from '../../../components/Confirmation.tsx'

/** Asks before the signature from Gmail takes the place of what was typed. */
export function ReplaceSignatureConfirm(answers: Pick<ConfirmationProps, 'opener' | 'onConfirm' | 'onCancel'>) {
  return (
    <Confirmation
      label="Replace unsaved signature"
      question="Replace your unsaved signature with the one from Gmail?"
      confirm="Replace"
      cancel="Keep"
      {...answers}
    />
  )
}

import { Confirmation, type ConfirmationProps } from '../../components/Confirmation.tsx'

export type ConfirmKind = 'discard' | 'retry' | 'close'

type ConfirmCopy = Pick<ConfirmationProps, 'label' | 'question' | 'confirm' | 'cancel'>

const CONFIRM_COPY: Readonly<Record<ConfirmKind, ConfirmCopy>> = {
  discard: { label: 'Confirm discard', question: 'Discard this draft?', confirm: 'Discard', cancel: 'Keep' },
  retry: {
    label: 'Confirm retry',
    question: 'Delivery could not be confirmed. Check Sent first; retrying may send a duplicate.',
    confirm: 'Retry anyway',
    cancel: 'Cancel',
  },
  close: {
    label: 'Confirm close without saving',
    question: 'Close without saving? What you typed since the last save is lost.',
    confirm: 'Close without saving',
    cancel: 'Keep editing',
  },
}

export interface ConfirmRowProps extends Omit<ConfirmationProps, keyof ConfirmCopy> {
  readonly kind: ConfirmKind
}

/** What the composer asks before it goes on. */
export function ConfirmRow({ kind, ...answers }: ConfirmRowProps) {
  return <Confirmation {...CONFIRM_COPY[kind]} {...answers} />
}

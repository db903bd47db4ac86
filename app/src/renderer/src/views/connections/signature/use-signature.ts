import { useState } from 'react'
import {
  signatureAccountKey,
  signatureChanged,
  signatureImport,
  textAfterSave,
  textOnLoad,
} from '#shared/compose/signature-card.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import { useAction } from '../../../hooks/use-action.ts'
import { useProblem } from '../../../hooks/use-problem.ts'
import { useReading } from '../../../hooks/use-reading.ts'
import { failureMessage } from '../../../ipc-error-message.ts'

/** What was left in the box, by mailbox. It lasts as long as the window, and is stored nowhere. */
const unsavedSignatures = new Map<string, string>()

export interface SignatureState {
  /** As it stands in the box. */
  readonly text: string
  readonly isLoaded: boolean
  readonly isChanged: boolean
  readonly running: 'save' | 'import' | null
  /** What came of the last action, or ''. */
  readonly note: string
  readonly problem: string
  readonly change: (text: string) => void
  readonly load: () => void
  readonly save: () => Promise<void>
  /** Fills the box, and stores nothing. Answers whether it did. */
  readonly importFromGmail: () => Promise<boolean>
}

/** The signature of one mailbox, and what the user makes of it. */
export function useSignature(provider: MailProvider | undefined, email: string): SignatureState {
  const key = signatureAccountKey(provider, email)
  const [text, setText] = useState(() => unsavedSignatures.get(key) ?? '')
  const [saved, setSaved] = useState<string>()
  const [note, setNote] = useState('')
  const [loadFailure, setLoadFailure] = useState('')
  const { message, attempt } = useProblem()
  const { running, run } = useAction<'save' | 'import'>()
  const { refresh } = useReading({
    subject: key,
    read: () => window.tolvane.signature(),
    onRead(stored) {
      setSaved(stored)
      setText(textOnLoad(stored, unsavedSignatures.get(key)))
    },
    onFailure: (sentence) => setLoadFailure(failureMessage('Could not load the signature', sentence)),
  })

  const fill = (next: string) => {
    setText(next)
    if (signatureChanged(next, saved)) unsavedSignatures.set(key, next)
    else unsavedSignatures.delete(key)
  }
  return {
    text,
    isLoaded: saved !== undefined,
    isChanged: signatureChanged(text, saved),
    running,
    note,
    problem: loadFailure || message,
    change(next) {
      fill(next)
      setNote('')
    },
    load() {
      setLoadFailure('')
      refresh()
    },
    save: () =>
      run('save', () => {
        setNote('')
        return attempt(async () => {
          const stored = await window.tolvane.setSignature(text, email)
          if (unsavedSignatures.get(key) === text) unsavedSignatures.delete(key)
          setSaved(stored)
          setText((now) => textAfterSave(now, text, stored))
          setNote(stored ? SAVED : REMOVED)
        }, 'Could not save the signature')
      }),
    async importFromGmail() {
      let isFilled = false
      await run('import', () => {
        setNote('')
        return attempt(async () => {
          const given = await window.tolvane.importGmailSignature(email)
          const imported = signatureImport(given.text, saved)
          setNote(imported.note)
          if (imported.text === undefined) return
          fill(imported.text)
          isFilled = true
        })
      })
      return isFilled
    },
  }
}

const SAVED = 'Signature saved. It is added to mail you send from TolvaneMail.'
const REMOVED = 'Signature removed. Mail goes out with only what you write.'

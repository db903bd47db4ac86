import { useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { SIGNATURE_MAX_CHARS } from '#shared/compose/signature.ts'
import { signatureStatusLine } from '#shared/compose/signature-card.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import { Button } from '../../../components/Button.tsx'
import { dialogInput } from '../../../components/dialog/Field.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { TextArea } from '../../../components/TextArea.tsx'
import { SettingsCard } from '../parts/SettingsCard.tsx'
import { useFocusRequest } from '../parts/use-focus-request.ts'
import { ReplaceSignatureConfirm } from './ReplaceSignatureConfirm.tsx'
import { SignaturePreview } from './SignaturePreview.tsx'
import { useSignature } from './use-signature.ts'
import './SignatureSettings.css'

export interface SignatureSettingsProps {
  readonly provider: MailProvider | undefined
  readonly email: string
  /** Each new number brings the box into view, ready to type: a draft lacks it, and the user goes back there. */
  readonly focusRequest: number | undefined
}

/** What is added to mail that goes out from one mailbox. Another mailbox gets a card of its own. */
export function SignatureSettings({ provider, email, focusRequest }: SignatureSettingsProps) {
  const signature = useSignature(provider, email)
  const { text, isLoaded, isChanged, running, note, problem } = signature
  const [isAsking, setAsking] = useState(false)
  const box = useRef<HTMLTextAreaElement>(null)
  const importButton = useRef<HTMLButtonElement>(null)
  useFocusRequest(focusRequest, box)

  const isGmail = provider === 'google'
  const isLoading = !isLoaded && problem === ''
  const isBusy = running !== null
  const retry = () => {
    signature.load()
    box.current?.focus() // the button goes with the sentence
  }
  const fillFromGmail = async () => {
    flushSync(() => setAsking(false)) // it gives the focus back
    if (await signature.importFromGmail()) box.current?.focus()
  }
  return (
    <SettingsCard
      title="Signature"
      about={`Added when you send from ${email}: below what you write, above the quoted message. The Composer never holds it, so it cannot go out twice. Plain text only.`}
    >
      {problem && (
        <ErrorNote>
          {problem} {!isLoaded && <Button onClick={retry}>Retry</Button>}
        </ErrorNote>
      )}
      <div className="signature-settings__columns">
        <div className="signature-settings__column">
          <label className="signature-settings__label" htmlFor="signature-text">
            Signature text
          </label>
          <TextArea
            inputRef={box}
            id="signature-text"
            className={`${dialogInput} selectable`}
            rows={6}
            maxLength={SIGNATURE_MAX_CHARS}
            placeholder={'Your name\nTitle, company\nPhone'}
            aria-describedby={isGmail ? 'signature-count signature-import-note' : 'signature-count'}
            aria-busy={isLoading}
            readOnly={!isLoaded || isBusy}
            value={text}
            onChange={signature.change}
          />
          <p id="signature-count" className="signature-settings__label">
            {text.length.toLocaleString()} / {SIGNATURE_MAX_CHARS.toLocaleString()} characters
          </p>
        </div>
        <SignaturePreview text={text} />
      </div>
      <div className="settings-card__actions">
        <Button tone="primary" disabled={!isChanged || isBusy} focusableWhenDisabled onClick={signature.save}>
          {running === 'save' ? 'Saving…' : 'Save'}
        </Button>
        {isGmail && (
          <Button
            ref={importButton}
            disabled={!isLoaded || isBusy || isAsking}
            focusableWhenDisabled
            onClick={() => (isChanged ? setAsking(true) : fillFromGmail())}
          >
            {running === 'import' ? 'Importing…' : 'Import from Gmail'}
          </Button>
        )}
        {focusRequest !== undefined && <Button onClick={() => window.history.back()}>Back to your draft</Button>}
        <span className="settings-card__outcome" role="status">
          {signatureStatusLine({ loading: isLoading, note, changed: isChanged })}
        </span>
      </div>
      {isAsking && (
        <ReplaceSignatureConfirm
          opener={importButton.current}
          onConfirm={fillFromGmail}
          onCancel={() => setAsking(false)}
        />
      )}
      {isGmail && (
        <p id="signature-import-note" className="signature-settings__label">
          Import reads your primary Gmail signature. Links are kept as addresses and images are dropped. The imported
          text is kept only when you Save.
        </p>
      )}
    </SettingsCard>
  )
}

import { useState } from 'react'
import { plainFilename } from '#shared/text/file-names.ts'
import type { IncomingAttachmentView } from '#shared/views/mail.ts'
import { Button } from '../components/Button.tsx'
import { firstClick } from '../components/first-click.ts'
import { kilobytes } from '../components/kilobytes.ts'
import { ipcErrorMessage } from '../ipc-error-message.ts'
import './ReceivedAttachments.css'

export interface ReceivedAttachmentsProps {
  readonly messageId: string
  readonly attachments: readonly IncomingAttachmentView[]
}

export function ReceivedAttachments({ messageId, attachments }: ReceivedAttachmentsProps) {
  const [status, setStatus] = useState('')
  const save = async ({ id, filename }: IncomingAttachmentView) => {
    try {
      const isSaved = await window.tolvane.saveIncomingAttachment(messageId, id)
      setStatus(isSaved ? `${plainFilename(filename)} saved.` : '')
    } catch (error) {
      setStatus(ipcErrorMessage(error))
    }
  }
  return (
    <section className="received-attachments" aria-label="Received attachments">
      <h3 className="received-attachments__heading">Attachments</h3>
      <ul className="received-attachments__list">
        {attachments.map((attachment) => (
          <li key={attachment.id}>
            <Button onClick={firstClick(() => save(attachment))}>
              <span className="received-attachments__name">Save As… {plainFilename(attachment.filename)}</span>
              {attachment.sizeBytes !== null && (
                <span className="received-attachments__size"> {kilobytes(attachment.sizeBytes)}</span>
              )}
            </Button>
          </li>
        ))}
      </ul>
      {status && <p role="status">{status}</p>}
    </section>
  )
}

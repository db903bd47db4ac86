import { useRef } from 'react'
import type { ComposeAttachmentView } from '#shared/views/compose.ts'
import { kilobytes } from '../../components/kilobytes.ts'
import { QuietButton } from '../../components/QuietButton.tsx'
import { useNewFilesInView } from './use-new-files-in-view.ts'
import './AttachmentList.css'

export interface AttachmentListProps {
  readonly attachments: readonly ComposeAttachmentView[]
  readonly locked: boolean
  readonly onRemove: (attachmentId: string) => void
}

export function AttachmentList({ attachments, locked, onRemove }: AttachmentListProps) {
  const list = useRef<HTMLUListElement>(null)
  useNewFilesInView(list, attachments)
  if (attachments.length === 0) return null
  return (
    <ul ref={list} className="attachment-list" aria-label="Attachments" data-locked={locked}>
      {attachments.map(({ id, filename, sizeBytes }) => (
        <li key={id}>
          <span className="attachment-list__name" title={filename}>
            {filename}
          </span>
          <span className="attachment-list__size"> · {kilobytes(sizeBytes)}</span>
          <QuietButton label={`Remove ${filename}`} onClick={() => onRemove(id)}>
            Remove
          </QuietButton>
        </li>
      ))}
    </ul>
  )
}

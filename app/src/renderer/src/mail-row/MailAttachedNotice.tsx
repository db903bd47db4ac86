import { DraftingStatus, type DraftingStatusProps } from '../agents/DraftingStatus.tsx'
import { Button, type ButtonTone } from '../components/Button.tsx'
import type { MenuAnchor } from '../components/context-menu/menu-anchor.ts'
import { useAction } from '../hooks/use-action.ts'
import { MailAnchorSurface } from '../rows/beside-row/MailAnchorSurface.tsx'
import './MailAttachedNotice.css'

export interface MailAttachedNoticeProps extends Omit<DraftingStatusProps, 'compact'> {
  readonly at: MenuAnchor
  readonly subject?: string
  /** What it tells of, in a word. */
  readonly label: string
  /** What the user may want next. It is offered only when all went well. */
  readonly actionLabel?: string
  readonly actionTone?: ButtonTone
  readonly onAction?: () => unknown
  readonly onDismiss: () => void
}

/** Beside a row: the work of an agent on it, or a change that leaves it where it is. */
export function MailAttachedNotice(props: MailAttachedNoticeProps) {
  const { at, subject, label, actionLabel, actionTone, onAction, onDismiss, ...status } = props
  const isWorking = status.state === 'working'
  const { running, run } = useAction<'action'>()
  return (
    <MailAnchorSurface
      at={at}
      subject={subject}
      surfaceLabel={label}
      ariaLabel={`${label} status for ${subject || '(no subject)'}`}
      dismissible={!isWorking}
      onDismiss={onDismiss}
    >
      <div className="mail-notice">
        <DraftingStatus {...status} compact />
        {status.state === 'success' && actionLabel && onAction && (
          <Button
            tone={actionTone}
            disabled={running !== null}
            focusableWhenDisabled
            onClick={() => run('action', async () => onAction())}
          >
            {actionLabel}
          </Button>
        )}
      </div>
    </MailAnchorSurface>
  )
}

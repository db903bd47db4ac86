/*
 * Tells where a task came from: a personal one gets a fixed text, one with a thread gets its
 * subject, sender, time and preview, and a button that opens the thread. It only reads the task,
 * and leaves the opening to its parent.
 */
import { decodeHtmlEntities } from '#shared/text/snippets.ts'
import type { TaskDetailView } from '#shared/views/tasks.ts'
import { Button } from '../../components/Button.tsx'
import { formatWhen } from '../../components/format-when.ts'
import { Section } from './Section.tsx'
import './SourceSection.css'

export interface SourceSectionProps {
  readonly task: TaskDetailView
  readonly isBusy: boolean
  readonly onOpenThread: () => void
}

export function SourceSection({ task, isBusy, onOpenThread }: SourceSectionProps) {
  const { threadId, threadSubject, from, sourceMessageId, sourcePreview, sourceReceivedAt } = task
  // The thread alone decides this. A task with a thread but no source message goes on below, and
  // is described as linked by the user.
  if (threadId === null) {
    return (
      <Section title={TITLE}>
        <div className="task-source">
          <strong>Personal task</strong>
          <p>This began outside email, so there is no missing source to find.</p>
        </div>
      </Section>
    )
  }
  // Made after the early return, so a personal task has no such button.
  const open = (
    <Button disabled={isBusy} focusableWhenDisabled onClick={onOpenThread}>
      Open email thread
    </Button>
  )
  // An empty subject counts as missing, but an empty sender does not: `||` replaces '' and `??`
  // only null or undefined. The preview is decoded first, so “R&amp;D” reads “R&D”, and React then
  // puts it in as text, not as markup.
  return (
    <Section title={TITLE} aside={open}>
      <div className="task-source">
        <strong className="selectable" dir="auto">
          {threadSubject || '(no subject)'}
        </strong>
        <p className="task-source__sender" dir="auto">
          {from ?? 'Unknown sender'}
          {sourceReceivedAt && ` · ${formatWhen(sourceReceivedAt)}`}
        </p>
        {sourcePreview && (
          <p className="task-source__preview selectable" dir="auto">
            {decodeHtmlEntities(sourcePreview)}
          </p>
        )}
        <p className="task-source__how">
          {sourceMessageId === null
            ? 'Linked to this conversation by you.'
            : 'Extracted from this message by the Tasker.'}
        </p>
      </div>
    </Section>
  )
}

const TITLE = 'Where this came from'

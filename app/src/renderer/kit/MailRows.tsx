/*
 * Rows of made-up mail are wired to the real row menu, thread window and failure notes. A row can
 * be ticked, read or given a menu, and the menu works on the ticked rows through the shared
 * selection. Changes land in module data outside React, so the hooks and the failure notes are all
 * handed the same callback, which draws the page again. Two further specimens open the form for a
 * new task and let agents fail.
 */
import { type ReactNode, useState } from 'react'
import { AgentRecovery } from '../src/agents/AgentRecovery.tsx'
import { Button } from '../src/components/Button.tsx'
import { menuable } from '../src/components/context-menu/menu-anchor.ts'
import { useMailRowMenu } from '../src/mail-row/use-mail-row-menu.tsx'
import { BulkBar, BulkCount } from '../src/rows/BulkBar.tsx'
import { Table, TableRow } from '../src/rows/Table.tsx'
import { NewTaskForm } from '../src/task-forms/NewTaskForm.tsx'
import { useThreadModal } from '../src/thread-window/use-thread-modal.tsx'
import { sendWindowEvent } from '../src/window/window-events.ts'
import { bySubject } from './bridge.ts'
import { away, fail } from './made-up-changes.ts'
import { Specimen } from './Specimen.tsx'
import './MailRows.css'

const SUBJECTS = [...bySubject.keys()]

/** The menu of a mail's row, and what comes of it. */
export function MailRows() {
  // The number itself is never read. Counting up only forces a render, which is when the rows are
  // filtered against 'away' again.
  const [, drawAgain] = useState(0)
  const [selection, setSelection] = useState<ReadonlySet<string>>(new Set())
  const onChanged = () => drawAgain((times) => times + 1)
  const { open, modal } = useThreadModal(onChanged)
  const { openFor, overlays, feedbackVisible } = useMailRowMenu({
    agents: undefined,
    selection,
    // The ids handed over become the new selection, so an empty list clears it and a list with ids
    // leaves those ticked.
    clearSelection: (threadIds) => setSelection(new Set(threadIds)),
    onChanged,
  })
  // Ticks or unticks in one step: with A and B ticked, A leaves only B, and A once more brings it
  // back. The result is a new set, so React sees the change.
  const tick = (subject: string) => setSelection((ticked) => ticked.symmetricDifference(new Set([subject])))
  // Ticks are not removed along with a row, so the selection may hold subjects that are no longer
  // listed.
  const rows = SUBJECTS.filter((subject) => !away.has(subject))
  return (
    <>
      <Specimen name="Mail rows" stacked>
        <Table label="Mails">
          {rows.map((subject, index) => {
            // The subject doubles as the thread id, which is why the selection and 'away' can both
            // be asked by subject.
            const target = { threadId: subject, subject, markedUnread: false, hidden: false }
            // The last argument lets the menu open the same thread window as the 'Read' button.
            const menu = menuable((at) => openFor(target, at, () => open(target)))
            return (
              <TableRow
                key={subject}
                {...menu}
                tabIndex={0}
                data-row="1"
                className="kit-mail-row"
                last={index === rows.length - 1}
              >
                <input
                  type="checkbox"
                  aria-label={`Select ${subject}`}
                  checked={selection.has(subject)}
                  onChange={() => tick(subject)}
                />
                <span>{subject}</span>
                <Button onClick={() => open(target)}>Read</Button>
              </TableRow>
            )
          })}
        </Table>
        {selection.size > 0 && !feedbackVisible && (
          <BulkBar>
            <BulkCount>{selection.size} selected</BulkCount>
            <Button onClick={() => setSelection(new Set())}>Clear</Button>
          </BulkBar>
        )}
        {overlays}
        {modal}
      </Specimen>
      <Specimen name="New task">
        <Opener label="New task">{(close) => <NewTaskForm onClose={close} onSubmit={async () => close()} />}</Opener>
      </Specimen>
      <Specimen name="Failed work" stacked>
        <div className="kit-recovery">
          <Button
            onClick={() => {
              // The failures are recorded before the event goes out, so a listener that looks at
              // once already finds them. At most the first three subjects are used.
              fail(...SUBJECTS.slice(0, 3))
              sendWindowEvent('tolvane:agent-failure-change')
            }}
          >
            Let an agent fail
          </Button>
        </div>
        <AgentRecovery compact onChanged={onChanged} />
        <AgentRecovery showResolved onChanged={onChanged} />
      </Specimen>
    </>
  )
}

/**
 * The form exists only while open, so each opening starts with an empty one.
 */
function Opener({ label, children }: { readonly label: string; readonly children: (close: () => void) => ReactNode }) {
  const [isOpen, setIsOpen] = useState(false)
  return (
    <>
      <Button onClick={() => setIsOpen(true)}>{label}</Button>
      {isOpen && children(() => setIsOpen(false))}
    </>
  )
}

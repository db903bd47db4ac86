/*
 * Shows one task in a dialog and joins its parts to two sources of state. A TaskEditor holds the
 * stored task, the typed texts and the draft note; the workspace actions add what is busy, what
 * failed and what can be undone. Typing goes to the editor and leaving a field saves. Opening the
 * thread or asking the assistant goes through `goOn`, which hands over the stored task.
 */
import { useEffect, useLayoutEffect, useRef, useState, useSyncExternalStore } from 'react'
import type { TaskDetailView } from '#shared/views/tasks.ts'
import { Dialog } from '../../components/dialog/Dialog.tsx'
import { dialogInput, Field } from '../../components/dialog/Field.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { Notice } from '../../components/notes/Notice.tsx'
import { Pill } from '../../components/Pill.tsx'
import { useLoaded } from '../../hooks/use-loaded.ts'
import type { ChatFocusRequest } from '../../window/chat-focus-request.ts'
import { TaskUndoBar } from '../TaskUndoBar.tsx'
import { DetailsSection } from './DetailsSection.tsx'
import { DueField } from './DueField.tsx'
import { NotesSection } from './NotesSection.tsx'
import { SourceSection } from './SourceSection.tsx'
import { TaskEditor } from './task-editor.ts'
import { chatRequest, taskOrigin } from './task-words.ts'
import { useWorkspaceActions } from './use-workspace-actions.ts'
import { WorkspaceFoot } from './WorkspaceFoot.tsx'
import './TaskWorkspace.css'

export interface TaskWorkspaceProps {
  readonly taskId: string
  /** The assistant is there, and turned on. */
  readonly canAskVesk: boolean
  /**
   * Comes after `beforeClose`, where the actions can refuse, for instance when typed words could
   * not be saved.
   */
  readonly onClose: () => void
  /** Something was written: the list behind may say otherwise. */
  readonly onChanged: () => void
  /** Both take the workspace's place. By then all that was typed is stored. */
  readonly onOpenThread: (task: TaskDetailView) => void
  readonly onAskVesk: (request: ChatFocusRequest) => void
}

/** One task over the screen that lists it: where it came from, what belongs to it, and how far it is. */
export function TaskWorkspace(props: TaskWorkspaceProps) {
  const { taskId, canAskVesk, onClose, onChanged, onOpenThread, onAskVesk } = props
  // Made once per mount and tied to the first `taskId`. Another task needs a new mount, for
  // example by a `key`, since a changed prop would not replace the editor.
  const [editor] = useState(() => new TaskEditor(taskId))
  // React compares snapshots by identity, so `editor.state` must stay the same object until
  // something changes, or rendering would not come to rest. `subscribe` is passed without its
  // object, as `save` and `typeNote` are below, so they must work without a caller's `this`.
  const { task, texts, note, isSaving, failure } = useSyncExternalStore(editor.subscribe, () => editor.state)
  const changed = useRef(onChanged) // it also hears of what is written when the workspace has gone
  // Layout effects run before the effect below, so the ref holds the current callback by the time
  // the editor opens.
  useLayoutEffect(() => {
    changed.current = onChanged
  }, [onChanged])
  // What `open` returns is the cleanup, run when the workspace goes. Going through the ref keeps
  // `onChanged` out of the dependencies: a parent that passes a new function at each render would
  // otherwise close and open the editor each time.
  useEffect(() => editor.open(() => changed.current()), [editor])
  const actions = useWorkspaceActions(editor)
  const { isBusy, notice, undoBar } = actions
  // Used only for the wording of the button: a chat with entries says “Continue with Vesk”, while
  // an empty one, or one not loaded yet, says “Ask Vesk for help”.
  const chat = useLoaded(canAskVesk ? taskId : null, () => window.tolvane.chatHistory(null, taskId))

  // One message at a time, and that of an action comes before the editor's own. With `||` an empty
  // text counts as no failure.
  const problem = actions.failure || failure
  // The loose comparison covers both a task not loaded yet (undefined) and an open one (null). The
  // completion time decides, not `status`, and it locks owner, due day and details while notes
  // stay open.
  const isDone = task?.completedAt != null
  return (
    <Dialog
      title={task?.title ?? 'Task'}
      subtitle={task ? taskOrigin(task) : 'loading task'}
      width={720}
      beforeClose={actions.mayClose}
      onClose={onClose}
    >
      {problem && <ErrorNote>{problem}</ErrorNote>}
      {notice && <Notice>{notice}</Notice>}
      <TaskUndoBar {...undoBar} onUndo={actions.undo} />
      {task && (
        <>
          <div className="task-summary">
            <div className="field">
              <span className="field__label">Status</span>
              <Pill tone={task.status === 'needs_decision' ? 'decision' : 'default'}>
                {task.status.replaceAll('_', ' ')}
              </Pill>
            </div>
            <Field label="Owner" grow>
              <input
                className={dialogInput}
                dir="auto"
                placeholder="You"
                value={texts.owner}
                disabled={isDone}
                onChange={({ target }) => editor.type('owner', target.value)}
                onBlur={editor.save}
              />
            </Field>
            <DueField
              day={texts.due}
              written={task.dueAt}
              disabled={isDone}
              onChange={(day) => editor.type('due', day)}
              onLeave={editor.save}
            />
          </div>
          <SourceSection task={task} isBusy={isBusy} onOpenThread={() => actions.goOn(onOpenThread)} />
          <DetailsSection
            text={texts.details}
            disabled={isDone}
            onChange={(text) => editor.type('details', text)}
            onLeave={editor.save}
          />
          <NotesSection
            notes={task.notes}
            isDone={isDone}
            text={note}
            isBusy={isBusy}
            onChange={editor.typeNote}
            onAdd={actions.addNote}
          />
          <WorkspaceFoot
            isDone={isDone}
            isBusy={isBusy}
            isSaving={isSaving}
            isChanged={editor.isChanged}
            onSave={actions.save}
            askVesk={canAskVesk ? (chat.value?.length ? 'Continue with Vesk' : 'Ask Vesk for help') : undefined}
            onAskVesk={() => actions.goOn((stored) => onAskVesk(chatRequest(stored)))}
            onToggleDone={() => actions.setDone(!isDone, task)}
          />
        </>
      )}
    </Dialog>
  )
}

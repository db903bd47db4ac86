import { type KeyboardEvent, useRef, useState } from 'react'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { Button } from '../components/Button.tsx'
import { firstClick } from '../components/first-click.ts'
import { TextArea } from '../components/TextArea.tsx'
import { composeAutoFocus } from './auto-focus.ts'
import type { EditorState } from './draft/editor-state.ts'
import type { ComposeDraft } from './draft/use-compose-draft.ts'
import { AttachmentList } from './files/AttachmentList.tsx'
import { OriginalsBox } from './files/OriginalsBox.tsx'
import { useDraftFiles } from './files/use-draft-files.ts'
import { useFileDrop } from './files/use-file-drop.ts'
import { ComposerNotes } from './foot/ComposerNotes.tsx'
import { ConfirmRow } from './foot/ConfirmRow.tsx'
import { SendControl } from './foot/SendControl.tsx'
import { useUndoFocus } from './foot/use-undo-focus.ts'
import { type AddressInputs, ComposerFields } from './head/ComposerFields.tsx'
import { ComposerHead } from './head/ComposerHead.tsx'
import { isFocusHere } from './is-focus-here.ts'
import { ComposerPreview } from './preview/ComposerPreview.tsx'
import { type AddressFieldName, invalidFields } from './rules/recipient-rules.ts'
import { sendChord } from './rules/send-rules.ts'
import { useComposerActions } from './use-composer-actions.ts'
import { useEndInView } from './use-end-in-view.ts'
import { useOpeningFocus } from './use-opening-focus.ts'
import { useOvertaken } from './use-overtaken.ts'
import type { SendCapability } from './use-send-capability.ts'

export interface DraftEditorProps {
  readonly draft: ComposeDraftView
  readonly compose: ComposeDraft
  readonly capability: SendCapability
  readonly popout: boolean
  /** Where the caret goes in a draft that the user has just opened. Without it, the focus stays where it is. */
  readonly autoFocus?: 'to' | 'body'
  readonly focusKey: number
  readonly onOvertaken?: () => void
  /** Takes the composer away. */
  readonly close: () => void
}

/** A draft that hasn't been sent yet. */
export function DraftEditor(props: DraftEditorProps) {
  const { draft, compose, capability, popout, autoFocus, focusKey, onOvertaken, close } = props
  const { editor, dirty, error, sending, queuedAt } = compose
  const { id, mode, state, attachments } = draft
  const inputs: AddressInputs = { to: useRef(null), cc: useRef(null), bcc: useRef(null) }
  const body = useRef<HTMLTextAreaElement>(null)
  const recheck = useRef<HTMLButtonElement>(null)
  const [activeField, setActiveField] = useState<AddressFieldName | null>(null)
  const [isRevealed, setIsRevealed] = useState(false)
  const actions = useComposerActions(draft, compose, popout, close)
  const files = useDraftFiles(compose)
  const locked = state !== 'editing'
  const drop = useFileDrop(locked ? null : files.add)
  const target = autoFocus ?? (popout ? composeAutoFocus(mode) : null)
  const isUncertain = state === 'send_unknown'
  const overtaken = useOvertaken(draft, onOvertaken)
  useOpeningFocus({
    place: target && (isUncertain ? recheck : { to: inputs.to, body }[target]),
    focusKey,
    isOnItsWay: locked && !isUncertain,
  })
  useEndInView(body)
  const undoButton = useUndoFocus(state === 'queued' ? queuedAt : null)

  const { question, isPoppingOut } = actions
  const readOnly = sending || isPoppingOut
  const maySend = !capability.unavailable && !question
  const change = (field: keyof EditorState, text: string) => {
    setIsRevealed(false)
    compose.change(field, text)
  }
  const send = () => {
    if (readOnly) return
    const [invalid] = invalidFields(editor)
    if (!invalid) return actions.send()
    setIsRevealed(true)
    inputs[invalid].current?.focus()
  }
  const writeOn = () => {
    if (isFocusHere(body.current)) body.current?.focus()
  }
  const press = (event: KeyboardEvent) => {
    const chord = sendChord(event.nativeEvent)
    if (chord === 'pass') return
    event.preventDefault()
    if (chord === 'send' && !locked && maySend) send()
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: hears what its fields and buttons leave over
    <div className="composer__draft" data-drop={drop.isOver} onKeyDown={press} {...drop.handlers}>
      <ComposerHead
        draft={draft}
        dirty={dirty}
        hasError={error !== ''}
        onPopOut={popout ? null : actions.popOut}
        onMinimize={actions.minimize}
      />
      <ComposerFields
        editor={editor}
        inputs={inputs}
        activeField={activeField}
        copiesOpen={compose.copiesOpen}
        locked={locked}
        readOnly={readOnly}
        revealed={isRevealed}
        onChange={change}
        onActiveField={setActiveField}
        onLeave={compose.flush}
        onOpenCopies={compose.openCopies}
      />
      <TextArea
        inputRef={body}
        className="composer__body"
        aria-label="Message body"
        placeholder="Write a message…"
        dir="auto"
        value={editor.bodyText}
        disabled={locked}
        readOnly={readOnly}
        onChange={(text) => change('bodyText', text)}
        onBlur={compose.flush}
      />
      <ComposerPreview draftId={id} onAddSignature={popout ? null : actions.addSignature} />
      {/* Above the box: ticked, it would else move away, and a file's Remove come under the pointer. */}
      <AttachmentList attachments={attachments} locked={locked} onRemove={files.remove} />
      {mode === 'forward' && (
        <OriginalsBox
          checked={files.wantedOriginals ?? draft.includeOriginalAttachments}
          isFetching={files.wantedOriginals === true}
          disabled={locked}
          onChange={files.includeOriginals}
        />
      )}
      <div className="composer__foot">
        <ComposerNotes draft={draft} error={error} capability={capability} overtaken={overtaken} />
        {question && <ConfirmRow {...question} onCancel={actions.dismissQuestion} />}
        <footer className="composer__actions">
          <Button disabled={locked} onClick={firstClick(files.attach)}>
            Attach
          </Button>
          {isUncertain && (
            <Button ref={recheck} onClick={() => actions.recheckSent(writeOn)}>
              Recheck Sent
            </Button>
          )}
          {state !== 'queued' && state !== 'sending' && <Button onClick={actions.discard}>Discard</Button>}
          {/* Apart, so that what takes the place of a button here gets its focus, and not Discard. */}
          <div className="composer__send">
            <SendControl
              draft={draft}
              queuedAt={queuedAt}
              undoRef={undoButton}
              disabled={!maySend || readOnly}
              onSend={send}
              onUndo={() => actions.undoSend(writeOn)}
            />
          </div>
        </footer>
      </div>
      {drop.isOver && <p className="composer__drop">Drop files to copy encrypted snapshots into this draft</p>}
    </div>
  )
}

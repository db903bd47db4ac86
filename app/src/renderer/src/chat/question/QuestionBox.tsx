/*
 * Draws the box in which a question is written and joins three things: the saved draft, the picker
 * of threads and the conversation that sends. The draft holds the text and the attached threads,
 * while the caret is kept here, and the picker works out from both whether a mention is being
 * typed. Changes made by typing go straight to the draft; those made by code go through `rewrite`,
 * which also puts the caret in place. The same keys serve the picker while it has threads and the
 * box when it has none.
 */
import { type KeyboardEvent, type ReactNode, type RefObject, useImperativeHandle, useState } from 'react'
import { Button } from '../../components/Button.tsx'
import { SidebarIcon } from '../../components/icons/SidebarIcon.tsx'
import { TextArea } from '../../components/TextArea.tsx'
import { type ChatDraft, saveChatDraft, useChatDraft } from '../conversation/chat-draft.ts'
import type { Conversation } from '../conversation/conversation.ts'
import { clearMention, MAX_CHAT_REFS, type Mentionable } from '../conversation/mentions.ts'
import { AttachedThreads } from './AttachedThreads.tsx'
import { rewriteBox } from './rewrite-box.ts'
import { ThreadPickerList } from './ThreadPicker.tsx'
import { useThreadPicker } from './use-thread-picker.ts'
import './QuestionBox.css'

export interface QuestionBoxProps {
  readonly conversation: Conversation
  readonly placeholder: string
  /** Something is being asked or waits: the next question waits too. */
  readonly isQueueing: boolean
  /** The conversation has been read. */
  readonly isReady: boolean
  /** Behind every id. */
  readonly idSuffix: string
  readonly box: RefObject<HTMLTextAreaElement | null>
  /** Closes the list of threads. False when it wasn't open. */
  readonly closePicker: RefObject<(() => boolean) | null>
  readonly onSent: () => void
  /** Between the threads that are brought in and the text. */
  readonly children?: ReactNode
}

/** Where a question is written. Its text lives here alone: no key draws the conversation anew. */
export function QuestionBox(props: QuestionBoxProps) {
  const { conversation, placeholder, isQueueing, isReady, idSuffix, box, closePicker, onSent, children } = props
  // The ARIA attributes below refer to elements by id, so two boxes on one page need different
  // suffixes.
  const [hintId, pickerId] = [`vesk-compose-hint${idSuffix}`, `vesk-thread-picker${idSuffix}`]
  const optionId = (place: number) => `vesk-thread-option-${place}${idSuffix}`
  const { key } = conversation
  const draft = useChatDraft(key)
  // Kept as state because the caret can move without the text changing, and the picker has to look
  // again when it does.
  const [caret, setCaret] = useState(0)
  const picker = useThreadPicker(draft, caret)
  const { threads, highlighted } = picker
  // Without a dependency list this is renewed on every render, so the holder of the ref closes the
  // picker for the current draft and caret, not for earlier ones.
  useImperativeHandle(closePicker, () => picker.close)

  // Merges into the draft of this render. Two calls in a row would both start from that draft and
  // the second would undo the first, which is why `attach` passes text and threads together.
  const change = (next: Partial<ChatDraft>) => saveChatDraft(key, { ...draft, ...next })
  const rewrite = (next: Partial<ChatDraft>, to = caret) => {
    setCaret(to)
    rewriteBox(box.current, () => change(next), to)
  }
  const attach = (thread: Mentionable) => {
    // Without a mention there is no stretch of text to take out, so nothing is attached.
    if (!picker.mention) return
    const cleared = clearMention(draft.body, picker.mention)
    rewrite({ body: cleared.text, refs: [...draft.refs, thread] }, cleared.caret)
  }
  const detach = (threadId: string) => rewrite({ refs: draft.refs.filter((thread) => thread.threadId !== threadId) })
  // Types an at sign for the user in place of the selection, with a space before it if needed.
  // 'Ask Ana' with the caret at 7 becomes 'Ask Ana @' with the caret at 9; an empty box becomes
  // '@' with no space.
  const addEmail = () => {
    const { selectionStart = caret, selectionEnd = caret } = box.current ?? {}
    const before = draft.body.slice(0, selectionStart)
    const begun = `${before}${/\S$/.test(before) ? ' ' : ''}@`
    rewrite({ body: begun + draft.body.slice(selectionEnd) }, begun.length)
  }
  const send = () => {
    // When nothing is sent, the caret and the focus stay as they are and `onSent` isn't called.
    if (!conversation.send()) return
    setCaret(0)
    box.current?.focus()
    onSent()
  }

  const thread = threads[highlighted]
  // Adding the length keeps the sum from going below zero, so the ends join: of three threads, up
  // from 0 gives (0 - 1 + 3) % 3 = 2, and down from 2 gives 0. It is used only when there is a
  // thread, so the length is never zero.
  const step = (by: number) => picker.highlight((highlighted + by + threads.length) % threads.length)
  const keys: Readonly<Record<string, () => void>> = thread
    ? { ArrowDown: () => step(1), ArrowUp: () => step(-1), Enter: () => attach(thread), Tab: () => attach(thread) }
    : { Enter: send }
  const pressKey = (event: KeyboardEvent) => {
    const act = keys[event.key]
    // Leaves Shift + Enter to break the line and Shift + Tab to move the focus back. An Enter that
    // confirms composed text, as with Japanese input, must not send it.
    if (!act || event.shiftKey || event.nativeEvent.isComposing) return
    // Stands before the check for a held key, so the repeats of Enter add no line breaks either.
    event.preventDefault()
    if (event.key !== 'Enter' || !event.repeat) act() // a held key takes a thread or sends, never both
  }

  return (
    <div className="question-box">
      <ThreadPickerList id={pickerId} optionId={optionId} picker={picker} onPick={attach} />
      <AttachedThreads threads={draft.refs} onRemove={detach} />
      {children}
      <div className="question-box__field">
        <TextArea
          inputRef={box}
          className="question-box__text"
          rows={2}
          role="combobox"
          aria-label="Message Vesk"
          aria-describedby={hintId}
          aria-autocomplete="list"
          aria-expanded={threads.length > 0}
          aria-controls={threads.length > 0 ? pickerId : undefined}
          aria-activedescendant={threads.length > 0 ? optionId(highlighted) : undefined}
          placeholder={placeholder}
          dir="auto"
          value={draft.body}
          onChange={(body) => {
            // Text and caret are updated in the same handler, so that the mention is looked for in
            // the new text at its new caret.
            change({ body })
            setCaret(box.current?.selectionStart ?? body.length)
          }}
          onSelect={({ currentTarget }) => setCaret(currentTarget.selectionStart)}
          onKeyDown={pressKey}
        />
        <div className="question-box__foot">
          <button
            type="button"
            className="question-box__add"
            title={`Add an email thread · @ · up to ${MAX_CHAT_REFS} sources`}
            disabled={draft.refs.length >= MAX_CHAT_REFS}
            onClick={addEmail}
          >
            <SidebarIcon name="plus" size={13} />
            Add email
          </button>
          <Button
            tone="primary"
            title={`${isQueueing ? 'Queue' : 'Send'} message · Enter`}
            disabled={!isReady || draft.body.trim() === ''}
            onClick={send}
          >
            {isQueueing ? 'Queue' : 'Send'}
          </Button>
        </div>
      </div>
      <p id={hintId} className="question-box__hint">
        <span>{isQueueing ? 'Follow-ups run in order' : 'Changes need your approval'}</span>
        <span>Shift + Enter for a new line</span>
      </p>
    </div>
  )
}

import { type KeyboardEvent, useRef, useState } from 'react'
import type { ChatSummaryView } from '#shared/views/chat.ts'
import { focusStops } from '../components/dialog/focus-stops.ts'
import { useExit } from '../components/dialog/use-exit.ts'
import { isShown } from '../components/is-shown.ts'
import { plural } from '../components/plural.ts'
import { useDoubleClicks } from '../hooks/use-double-clicks.ts'
import { useKeptFocus } from '../hooks/use-kept-focus.ts'
import type { TaskContext } from '../window/task-context.ts'
import { type ChatDraft, readChatDraft, saveChatDraft } from './conversation/chat-draft.ts'
import type { ChatScope } from './conversation/chat-scope.ts'
import type { ConversationState } from './conversation/conversation.ts'
import { useConversation } from './conversation/use-conversation.ts'
import { ChatList, type Conversations } from './head/ChatList.tsx'
import { ChatTask } from './head/ChatTask.tsx'
import { PanelHead } from './head/PanelHead.tsx'
import { ScopeLine } from './head/ScopeLine.tsx'
import { ChatLog } from './log/ChatLog.tsx'
import { useLogEnd } from './log/use-log-end.ts'
import { type ChatPlacement, PanelFrame } from './PanelFrame.tsx'
import { QuestionBox } from './question/QuestionBox.tsx'
import { QueueList } from './question/QueueList.tsx'
import { rewriteBox } from './question/rewrite-box.ts'
import { useOpeningCaret } from './question/use-opening-caret.ts'
import { useWayBack } from './use-way-back.ts'
import './ChatPanel.css'

export interface ChatPanelProps {
  readonly threadId: string | null
  /** The conversation belongs to this task, and `threadId` is the task's mail. */
  readonly taskId?: string
  /** The title. Without one it is the conversation about nothing in particular. */
  readonly subject?: string
  /** Stands in the box, unless a question was left there. */
  readonly initialQuestion?: string
  /** Shows until the task has been read. */
  readonly context?: TaskContext
  readonly placement: ChatPlacement
  /** Another panel is open already, and has the ids by which the parts of one are found. */
  readonly isSecond?: boolean
  /** What the user can change to from here. */
  readonly conversations?: Conversations
  /** There is no place beside the row any more, or the user wants more of it: the panel is to be docked, for good. */
  readonly onDock?: () => void
  /** Called once, when the panel has closed. */
  readonly onClose: () => void
  /** Has the focus when the panel has gone and what it was opened from has, too. */
  readonly home?: () => HTMLElement | null
}

/** A conversation with Vesk. The panel shows one for its whole life: another needs another `key`. */
export function ChatPanel(props: ChatPanelProps) {
  const { threadId, taskId, subject, initialQuestion, context, placement, conversations, home } = props
  const { isSecond = false, onDock = () => {}, onClose } = props
  const scope = { threadId, taskId }
  const [conversation, state] = useConversation(scope, { initialQuestion, context })
  const { turns, history, task, asking, action, queue } = state
  const panel = useRef<HTMLDivElement>(null)
  const box = useRef<HTMLTextAreaElement>(null)
  const closePicker = useRef<() => boolean>(null)
  const end = useLogEnd(state)
  const exit = useExit('chat-panel-out', 240, onClose)
  const [isExpanded, setExpanded] = useState(false)
  const [isListing, setListing] = useState(false)
  const [isTalking, setTalking] = useState(false)
  if (asking && !isTalking) setTalking(true)
  const isQueueing = asking !== null || queue.length > 0
  const [stoodAtRow] = useState(placement !== 'docked')
  useKeptFocus(panel, { cards: '.chat-offer' })
  useOpeningCaret(box)
  const leave = useWayBack(panel, () => (stoodAtRow ? rowBehind(threadId) : undefined) ?? home?.() ?? null)

  const close = () => {
    const refusal = closingRefusal(state)
    if (refusal) return conversation.say(refusal)
    leave()
    exit.begin()
  }
  const pressKey = (event: KeyboardEvent) => {
    if (!event.ctrlKey && !event.metaKey) event.stopPropagation() // the view that opened the panel answers single letters
    if (event.key !== 'Escape' || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (closePicker.current?.()) return
    if (isListing) setListing(false)
    else close()
  }
  const toggleExpanded = () => {
    if (placement !== 'docked') onDock()
    setExpanded(!isExpanded)
  }
  const pick = (summary?: ChatSummaryView) => {
    setListing(false)
    conversations?.onPick(summary)
  }
  const suggest = (body: string) => {
    const draft = { ...readChatDraft(conversation.key), body }
    rewriteBox(box.current, () => saveChatDraft(conversation.key, draft))
  }
  const restore = (question: ChatDraft) => rewriteBox(box.current, () => conversation.restore(question))
  const resume = () => {
    box.current?.focus() // the button goes
    conversation.resume()
  }

  return (
    <PanelFrame
      panel={panel}
      placement={placement}
      onNoPlace={onDock}
      role="dialog"
      aria-label={subject ? `Chat about ${subject}` : 'Chat with Vesk'}
      tabIndex={-1}
      data-expanded={isExpanded}
      data-talking={isTalking}
      data-closing={exit.isClosing}
      data-handles-escape="true"
      onAnimationEnd={exit.onAnimationEnd}
      onKeyDown={pressKey}
      {...useDoubleClicks()}
    >
      <PanelHead
        title={subject ?? 'General conversation'}
        isListing={conversations && isListing}
        onToggleList={() => setListing(!isListing)}
        isExpanded={isExpanded}
        onToggleExpanded={toggleExpanded}
        onClose={close}
      />
      <ScopeLine scope={scope} />
      {conversations && isListing && (
        <ChatList
          conversations={conversations}
          shown={scope}
          refusal={isQueueing || action ? 'Let active and queued commands finish before switching' : ''}
          onPick={pick}
        />
      )}
      {task && <ChatTask task={task} isNew={history === 'read' && turns.length === 0} />}
      <ChatLog
        scope={scope}
        conversation={conversation}
        state={state}
        end={end}
        onSuggest={suggest}
        onRestore={restore}
      />
      {end.hasNews && (
        <button type="button" className="chat-panel__news" onClick={end.show}>
          New activity ↓
        </button>
      )}
      <QuestionBox
        conversation={conversation}
        placeholder={isQueueing ? 'Write a follow-up…' : firstWords(scope)}
        isQueueing={isQueueing}
        isReady={history === 'read'}
        idSuffix={isSecond ? '-2' : ''}
        box={box}
        closePicker={closePicker}
        onSent={end.show}
      >
        <QueueList conversation={conversation} state={state} onResume={resume} />
      </QuestionBox>
    </PanelFrame>
  )
}

/** The one that the panel stood at, which an Undo may have brought back as another element, or else the first of the view. */
function rowBehind(threadId: string | null): HTMLElement | undefined {
  const rows = [...document.querySelectorAll<HTMLElement>('[data-thread-id]')].filter(isShown)
  const row = rows.find(({ dataset }) => dataset.threadId === threadId) ?? rows[0]
  return row && (row.tabIndex < 0 ? focusStops(row)[0] : row) // a card has no stop but its buttons
}

/** Why the panel has to stay, or ''. */
function closingRefusal({ asking, action, queue }: ConversationState): string {
  if (asking || action) return 'Vesk is still working. Let it finish before closing.'
  if (queue.length === 0) return ''
  const waiting = `${plural(queue.length, 'queued command')} ${queue.length === 1 ? 'is' : 'are'}`
  return `${waiting} still waiting. Remove them or let them finish before closing.`
}

function firstWords({ threadId, taskId }: ChatScope): string {
  if (taskId !== undefined) return 'Ask about this task'
  return threadId === null ? 'Ask Vesk anything…' : 'Ask about this thread'
}

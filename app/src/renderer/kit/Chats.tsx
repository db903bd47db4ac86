/*
 * Each button puts one prepared set of props into a single state, and the panel is drawn from
 * whatever that state holds. A pick in the panel's own list of conversations replaces the same
 * state, and closing sets it to null, which takes the panel away.
 */
import { useState } from 'react'
import { ChatPanel, type ChatPanelProps } from '../src/chat/ChatPanel.tsx'
import { Button } from '../src/components/Button.tsx'
import { taskChatContext } from '../src/window/task-context.ts'
import { CONVERSATIONS, LONG_TALK, RACKS, TASK } from './made-up-chat.ts'
import { Specimen } from './Specimen.tsx'

type Shown = Omit<ChatPanelProps, 'placement' | 'onClose'>

const WAYS: Readonly<Record<string, Shown>> = {
  'Ask anything': { threadId: null },
  'About a mail': { threadId: RACKS, subject: RACKS },
  'About a new mail': { threadId: 'new', subject: 'Minutes, 24 February' },
  'About a task': {
    threadId: RACKS,
    taskId: TASK.id,
    subject: `Task · ${TASK.title}`,
    initialQuestion: 'What is the next concrete action?',
    context: taskChatContext(TASK),
  },
  'A long talk': { threadId: LONG_TALK, subject: LONG_TALK },
}

/** Conversations with Vesk, which answers each question the same. */
export function Chats() {
  // The panel's key joins taskId and threadId. 'About a mail' and 'About a task' share the thread
  // RACKS but not the taskId, so going from one to the other mounts a fresh panel.
  const [shown, setShown] = useState<Shown | null>(null)
  const conversations = {
    list: CONVERSATIONS,
    // Without a summary the threadId becomes null, just as in 'Ask anything'. An initialQuestion
    // or context from a button is dropped here.
    onPick: (summary?: Partial<Shown>) =>
      setShown({ threadId: summary?.threadId ?? null, taskId: summary?.taskId, subject: summary?.subject }),
  }
  return (
    <Specimen name="Ask Vesk">
      {Object.entries(WAYS).map(([name, way]) => (
        <Button key={name} onClick={() => setShown(way)}>
          {name}
        </Button>
      ))}
      {shown && (
        <ChatPanel
          key={`${shown.taskId} ${shown.threadId}`}
          {...shown}
          placement="docked"
          conversations={conversations}
          onClose={() => setShown(null)}
        />
      )}
    </Specimen>
  )
}

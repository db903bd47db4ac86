import { useRef } from 'react'
import type { AgentConfig } from '#shared/views/agents.ts'
import { isAgentOn } from '../../agents/is-agent-on.ts'
import { ChatPanel, type ChatPanelProps } from '../../chat/ChatPanel.tsx'
import { Dot } from '../../components/Dot.tsx'
import { useLoaded } from '../../hooks/use-loaded.ts'
import { useWindowEvent } from '../../window/window-events.ts'
import type { Chat, ShownChat } from './use-chat.ts'

type Place = Pick<ChatPanelProps, 'placement' | 'onClose'> & Partial<ChatPanelProps>

export interface ChatLauncherProps {
  /** Undefined until they are known. Vesk counts as on then. */
  readonly agents: readonly AgentConfig[] | undefined
  readonly chat: Chat
}

/** The way to Vesk from every view, and the window's chats: one in the corner, in place of the button, and one beside a row. */
export function ChatLauncher({ agents, chat }: ChatLauncherProps) {
  const { isOpen, docked, atRow } = chat
  const button = useRef<HTMLButtonElement>(null)
  const conversations = useLoaded(isOpen ? 'conversations' : null, () => window.tolvane.chatConversations())
  useWindowEvent('tolvane:refresh', conversations.reload)
  if (!isAgentOn(agents, 'vesk')) return null

  const draw = ({ key, ...shown }: ShownChat, place: Place) => (
    <ChatPanel key={key} {...shown} {...place} home={() => button.current} />
  )
  // In one list: a panel that is docked keeps its key, and with it the caret, the place in the text and all else.
  const panels = [
    isOpen &&
      draw(docked, {
        placement: 'docked',
        conversations: { list: conversations.value ?? [], onPick: chat.pick },
        onClose: () => chat.setOpen(false),
      }),
    atRow && draw(atRow, { placement: atRow.at, isSecond: isOpen, onDock: chat.dock, onClose: chat.closeAtRow }),
  ]
  return (
    <>
      {!isOpen && (
        <button
          ref={button}
          type="button"
          className="status-item"
          aria-label="Ask Vesk"
          onClick={() => chat.setOpen(true)}
        >
          <Dot color="var(--accent)" />
          <span className="status-item__label">ask vesk</span>
        </button>
      )}
      {panels}
    </>
  )
}

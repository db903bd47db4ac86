import { act, fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { expect, test, vi } from 'vitest'
import type { AgentConfig } from '#shared/views/agents.ts'
import { ChatLauncher } from './ChatLauncher.tsx'
import { type Chat, useChat } from './use-chat.ts'

let chat: Chat

function Launcher({ agents }: { readonly agents: readonly AgentConfig[] | undefined }) {
  chat = useChat('triage')
  return <ChatLauncher agents={agents} chat={chat} />
}

test('Vesk can be asked unless it is known to be off, and an open chat goes when it is turned off', () => {
  vi.stubGlobal('tolvane', new FakeBridge({ chatHistory: () => [], chatConversations: () => [] }).tolvane)
  const vesk = (enabled: boolean) => [{ id: 'vesk', enabled } as AgentConfig]
  const { rerender } = render(<Launcher agents={undefined} />)
  const button = () => screen.queryByRole('button', { name: 'Ask Vesk' })
  expect(button()).toBeTruthy()
  rerender(<Launcher agents={vesk(false)} />)
  expect(button()).toBeNull()
  rerender(<Launcher agents={vesk(true)} />)
  fireEvent.click(screen.getByRole('button', { name: 'Ask Vesk' }))
  expect(screen.getByRole('dialog')).toBeTruthy()
  rerender(<Launcher agents={vesk(false)} />)
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('a suggested question that was asked is not suggested again when the open chat is called up once more', async () => {
  const bridge = new FakeBridge({ chatHistory: () => [], chatConversations: () => [], taskDetail: () => null })
  bridge.hold('askVesk')
  vi.stubGlobal('tolvane', bridge.tolvane)
  render(<Launcher agents={undefined} />)
  const settle = () => act(() => new Promise((resolve) => setTimeout(resolve)))
  const box = () => screen.getByRole<HTMLTextAreaElement>('combobox', { name: 'Message Vesk' })
  act(() =>
    chat.askAboutTask('tasks', { key: 'k', taskId: 'a', threadId: null, subject: 'A', initialQuestion: 'Next?' }),
  )
  await settle()
  expect(box().value).toBe('Next?')
  fireEvent.keyDown(box(), { key: 'Enter' })
  expect(box().value).toBe('')
  act(() => chat.setOpen(true))
  await settle()
  expect(box().value).toBe('')
})

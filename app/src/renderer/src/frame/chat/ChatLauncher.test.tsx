import { fireEvent, render, screen } from '@testing-library/react'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { expect, test, vi } from 'vitest'
import type { AgentConfig } from '#shared/views/agents.ts'
import { ChatLauncher } from './ChatLauncher.tsx'
import { useChat } from './use-chat.ts'

function Launcher({ agents }: { readonly agents: readonly AgentConfig[] | undefined }) {
  return <ChatLauncher agents={agents} chat={useChat('triage')} />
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

/*
 * Puts a fake bridge on the window as soon as it is imported, so the components get made-up
 * answers where the background process would reply. An unknown subject gives an empty thread.
 */
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import threads from 'everyday-threads'
import { CONNECTED } from '../src/testing/quiet-system.ts'
import { changeAnswers } from './made-up-changes.ts'
import { chatAnswers } from './made-up-chat.ts'
import { draftAnswers } from './made-up-drafts.ts'

/** Threads are known by their subject here. */
export const bySubject = new Map(threads.map((messages) => [messages.at(-1)?.subject || '(no subject)', messages]))

/** In the place of the background process. */
const { tolvane } = new FakeBridge({
  ...draftAnswers,
  ...changeAnswers,
  ...chatAnswers,
  mailboxCapabilities: () => CONNECTED.capabilities,
  threadMessages: (subject) => bySubject.get(subject) ?? [],
  saveIncomingAttachment: () => true,
  // Fails after a second and a half, which leaves time to see the waiting state before the error.
  createMailLocation: async (displayName) => {
    await new Promise((resolve) => setTimeout(resolve, 1500))
    throw new Error(`A folder named “${displayName}” already exists in Outlook.`)
  },
})
Object.assign(window, { tolvane })

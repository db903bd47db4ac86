import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import threads from 'everyday-threads'
import { useState } from 'react'
import { ThreadReader } from '../src/thread/ThreadReader.tsx'
import './Mail.css'

const bySubject = new Map(threads.map((messages) => [messages.at(-1)?.subject || '(no subject)', messages]))

/** The reader with the kinds of mail that people get. */
export function Mail() {
  const [subject, setSubject] = useState([...bySubject.keys()][0] ?? '')
  return (
    <div className="kit-mail">
      <nav>
        {[...bySubject.keys()].map((each) => (
          <button key={each} type="button" aria-current={each === subject} onClick={() => setSubject(each)}>
            {each}
          </button>
        ))}
      </nav>
      <ThreadReader threadId={subject} />
    </div>
  )
}

const { tolvane } = new FakeBridge({
  threadMessages: (subject) => bySubject.get(subject) ?? [],
  saveIncomingAttachment: () => true,
  createMailLocation: async (displayName) => {
    await new Promise((resolve) => setTimeout(resolve, 1500))
    throw new Error(`A folder named “${displayName}” already exists in Outlook.`)
  },
})
Object.assign(window, { tolvane })

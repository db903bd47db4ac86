/*
 * A list of subjects chooses which thread the reader shows; the subject itself serves as the
 * thread's id.
 */
import { useState } from 'react'
import { ThreadReader } from '../src/thread/ThreadReader.tsx'
import { bySubject } from './bridge.ts'
import './Mail.css'

/** The reader with the kinds of mail that people get. */
export function Mail() {
  // Starts with the first subject, or with an empty string if there are none.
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

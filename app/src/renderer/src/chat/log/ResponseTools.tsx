/*
 * Puts a copy button under an answer and, if the answer has an action id, two thumbs to judge it
 * by. A verdict goes out through decide.judge and comes back in the turn, so no copy of it is kept
 * here. The copy button does hold state of its own: a word that tells the outcome and falls back
 * after a short while.
 */
import { useEffect, useState } from 'react'
import type { ChatTurnView } from '#shared/views/chat.ts'
import type { Verdict } from '#shared/views/values.ts'
import { SidebarIcon } from '../../components/icons/SidebarIcon.tsx'
import { QuietButton } from '../../components/QuietButton.tsx'
import type { Decisions } from '../proposals/decide.ts'
import './ResponseTools.css'

export interface ResponseToolsProps {
  readonly turn: ChatTurnView
  readonly busy: boolean
  readonly decide: Decisions
}

/** What can be done with an answer: copied, and judged. */
export function ResponseTools({ turn, busy, decide }: ResponseToolsProps) {
  // The verdict is recorded against the action, so without an actionId there is nothing to judge
  // and the group is left out.
  const { body, actionId, verdict } = turn
  return (
    <footer className="response-tools">
      <CopyButton text={body} />
      {actionId !== undefined && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
        <div className="response-tools__verdict" role="group" aria-label="Rate this Vesk response">
          <span>Helpful?</span>
          {VERDICTS.map(([value, label]) => {
            // Set as aria-disabled and not as disabled, so the button keeps its focus after a
            // press; the click handler therefore has to check it itself.
            const { pressed, disabled } = verdictButtonState(verdict, value, busy)
            return (
              <button
                key={value}
                type="button"
                title={label}
                aria-label={label}
                aria-pressed={pressed}
                aria-disabled={disabled}
                onClick={() => !disabled && decide.judge(actionId, value)}
              >
                <SidebarIcon name="thumb" size={14} />
              </button>
            )
          })}
        </div>
      )}
    </footer>
  )
}

const VERDICTS: readonly (readonly [Verdict, string])[] = [
  ['good', 'Good call'],
  ['wrong', 'Wrong'],
]

/** The other one stays free: the user may think better of it. */
function verdictButtonState(recorded: Verdict | undefined, value: Verdict, busy: boolean) {
  // With no verdict recorded neither button is pressed. After 'good', that button is pressed and
  // locked, while 'wrong' can still be chosen unless something is busy.
  const pressed = recorded === value
  return { pressed, disabled: busy || pressed }
}

const SHOWN_MS = 2400
/**
 * Compared by identity, not by its word, so the reset has to put back this very object.
 */
const IDLE = { word: 'Copy' }

function CopyButton({ text }: { readonly text: string }) {
  const [shown, setShown] = useState(IDLE)
  // Each outcome is a new object, even with the same word. A second copy within the 2400 ms thus
  // runs the effect again, clears the old timer and gives the word its full time. The cleanup also
  // stops the timer on unmount.
  useEffect(() => {
    if (shown === IDLE) return
    const timer = setTimeout(() => setShown(IDLE), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [shown])
  // Both outcomes are handled in one then, so a refused clipboard shows 'Copy failed' and leaves
  // no unhandled rejection.
  const copy = () =>
    navigator.clipboard.writeText(text).then(
      () => setShown({ word: 'Copied' }),
      () => setShown({ word: 'Copy failed' }),
    )
  return (
    <QuietButton label="Copy response" onClick={copy}>
      <SidebarIcon name="copy" size={13} />
      {shown.word}
    </QuietButton>
  )
}

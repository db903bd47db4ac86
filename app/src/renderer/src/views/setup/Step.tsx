import { type ReactNode, type RefObject, useEffect, useRef } from 'react'
import type { StepState } from './setup-progress.ts'
import './Step.css'

export interface StepProps {
  readonly number: number
  readonly state: StepState
  readonly title: string
  readonly detail: string
  /** Between title and detail. */
  readonly above?: ReactNode
  /** What the user should know before they act. */
  readonly note?: string
  /** Why the user's last action here failed. */
  readonly problem?: ReactNode
  readonly action?: ReactNode
  /** The action takes the whole width below the text. */
  readonly stacked?: boolean
}

/** One line of the way through Setup. Only the step that is the user's turn stands out. */
export function Step({ number, state, title, detail, above, note, problem, action, stacked = false }: StepProps) {
  const item = useRef<HTMLLIElement>(null)
  useShownInTurn(item, state === 'current')
  return (
    <li ref={item} className="setup-step" data-state={state} aria-current={state === 'current' ? 'step' : undefined}>
      <span className="setup-step__badge">{state === 'done' ? '✓' : number}</span>
      <div className="setup-step__content" data-stacked={stacked}>
        <div className="setup-step__text">
          <h2 className="setup-step__title">{title}</h2>
          {above}
          <p className="setup-step__detail">{detail}</p>
          {note && <p className="setup-step__note">{note}</p>}
          {problem}
        </div>
        {action && <div className="setup-step__action">{action}</div>}
      </div>
    </li>
  )
}

/** Whoever has finished the step before sees this one. Somebody who only comes to look begins at the top. */
function useShownInTurn(item: RefObject<HTMLLIElement | null>, isCurrent: boolean): void {
  const wasCurrent = useRef(isCurrent)
  useEffect(() => {
    const isNext = isCurrent && !wasCurrent.current
    wasCurrent.current = isCurrent
    if (!isNext) return
    const show = () => {
      const focused = document.activeElement
      if (!item.current?.parentElement?.contains(focused)) return
      item.current.scrollIntoView({ block: 'nearest' })
      focused?.scrollIntoView({ block: 'nearest' }) // comes first, where there is no room for both
    }
    const timer = setTimeout(show) // when the focus has found its place
    return () => clearTimeout(timer)
  }, [item, isCurrent])
}

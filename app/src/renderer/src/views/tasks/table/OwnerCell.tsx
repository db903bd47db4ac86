import { type KeyboardEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { pressOnce } from '../../../components/Button.tsx'

export interface OwnerCellProps {
  /** Null: the user. */
  readonly owner: string | null
  readonly isDone: boolean
  /** Gives false when nothing was written. */
  readonly onChange: (owner: string | null) => Promise<boolean>
}

/** Who has the task. A press makes it a field. */
export function OwnerCell({ owner, isDone, onChange }: OwnerCellProps) {
  const cell = useRef<HTMLDivElement>(null)
  const [typed, setTyped] = useState<string | null>(null)
  /** Whoever works by keys goes on from what has taken the place of what they pressed. */
  const show = (next: string | null) => {
    flushSync(() => setTyped(next))
    const control = cell.current?.querySelector<HTMLElement>('button, input')
    control?.focus()
    if (control instanceof HTMLInputElement) control.select()
  }
  const commit = async (text: string) => {
    const name = text.trim() || null
    if (name !== owner && !(await onChange(name))) setTyped((now) => now ?? text) // beside the reason, unless another is being typed
  }
  const press = (event: KeyboardEvent<HTMLInputElement>) => {
    const { key, currentTarget, nativeEvent } = event
    if ((key !== 'Enter' && key !== 'Escape') || nativeEvent.isComposing) return // the key belongs to the input method
    event.preventDefault() // else it would press the button
    show(null)
    if (key === 'Enter') commit(currentTarget.value)
  }

  const name = owner ?? 'You'
  return (
    <div ref={cell} className="task-row__owner">
      {typed === null ? (
        <button
          type="button"
          disabled={isDone}
          title={isDone ? undefined : 'Click to hand this to someone, or clear it to take it back'}
          aria-label={`Owner: ${name}${isDone ? '' : '. Edit owner'}`}
          onClick={() => show(owner ?? '')}
          onKeyDown={pressOnce}
        >
          {name}
        </button>
      ) : (
        <input
          aria-label="Owner"
          dir="auto"
          placeholder="You"
          value={typed}
          onChange={({ target }) => setTyped(target.value)}
          onKeyDown={press}
          onBlur={() => {
            setTyped(null)
            commit(typed)
          }}
        />
      )}
    </div>
  )
}

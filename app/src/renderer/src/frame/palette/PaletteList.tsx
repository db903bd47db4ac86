import { type MouseEvent, useEffect, useRef } from 'react'
import type { Command } from './commands.ts'

export interface PaletteListProps {
  readonly id: string
  readonly rows: readonly Command[]
  readonly chosen: number
  readonly isBusy: boolean
  readonly resultShowing: boolean
  readonly onChoose: (index: number) => void
}

export function PaletteList({ id, rows, chosen, isBusy, resultShowing, onChoose }: PaletteListProps) {
  const chosenId = `${id}-option-${rows[chosen].id}`
  useEffect(() => {
    document.getElementById(chosenId)?.scrollIntoView({ block: 'nearest' })
  }, [chosenId])

  /** Rows that come to lie under a resting pointer are not chosen by it. */
  const lastSeen = useRef<string>(undefined)
  const pointAt = (event: MouseEvent, index: number) => {
    const place = `${event.clientX} ${event.clientY}`
    if (lastSeen.current !== undefined && lastSeen.current !== place) onChoose(index)
    lastSeen.current = place
  }

  const groups = Map.groupBy(rows.entries(), ([, { group }]) => group)
  return (
    <div id={id} className="command-palette-list" role="listbox" aria-label="Available commands" aria-busy={isBusy}>
      {[...groups].map(([group, entries], place) => (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset can't stand in a list of choices
        <div key={group} role="group" aria-labelledby={`${id}-group-${place}`}>
          <h3 id={`${id}-group-${place}`}>{group}</h3>
          {entries.map(([index, { id: command, label, hint, run }]) => (
            // biome-ignore lint/a11y/useKeyWithClickEvents lint/a11y/useFocusableInteractive: the field has the focus and the keys
            <div
              key={command}
              id={`${id}-option-${command}`}
              className="command-palette-row"
              role="option"
              aria-selected={index === chosen}
              aria-disabled={isBusy}
              onMouseMove={(event) => pointAt(event, index)}
              onClick={() => !isBusy && run()}
            >
              <span className="command-palette-label">{label}</span>
              {hint && <span className="command-palette-hint">{hint}</span>}
              {index === chosen && !resultShowing && <span aria-hidden="true">↵</span>}
            </div>
          ))}
        </div>
      ))}
    </div>
  )
}

import './Segments.css'

export interface SegmentsProps<Id extends string> {
  /** What is chosen here. */
  readonly label: string
  readonly options: readonly (readonly [id: Id, label: string])[]
  readonly active: Id
  /** Not for the one that is chosen already. */
  readonly onChoose: (id: Id) => void
}

/** A few choices of which one always holds, side by side in one frame. */
export function Segments<Id extends string>({ label, options, active, onChoose }: SegmentsProps<Id>) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="segments" role="group" aria-label={label}>
      {options.map(([id, text]) => (
        <button key={id} type="button" aria-pressed={id === active} onClick={() => id !== active && onChoose(id)}>
          {text}
        </button>
      ))}
    </div>
  )
}

/*
 * Lists every level with its label and meaning, in the same order as the chips.
 */
import type { AutonomyAvailability } from '#shared/views/agents.ts'
import { autonomyMeaning, LABELS, ORDER } from './autonomy.ts'
import './AutonomyGuide.css'

/** What the levels mean, once above a list of agents. */
export function AutonomyGuide({ availability }: { readonly availability: AutonomyAvailability }) {
  // Any level with an entry in `unavailable` is marked for the styles, but only `auto_low_risk`
  // also changes its wording when locked.
  return (
    <dl className="autonomy-guide">
      {ORDER.map((level) => (
        <div
          key={level}
          className="autonomy-guide__level"
          data-unavailable={availability.unavailable[level] !== undefined}
        >
          <dt className="autonomy-guide__label">{LABELS[level]}</dt>
          <dd className="autonomy-guide__meaning">{autonomyMeaning(level, availability)}</dd>
        </div>
      ))}
    </dl>
  )
}

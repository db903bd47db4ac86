import type { ReactNode } from 'react'
import { drainedFraction } from './drained-fraction.ts'
import './UrgencyMeter.css'

export type UrgencyMeterProps = { readonly tone: string } & (
  | {
      /** How much the thread matters, from 0 to 100. */
      readonly score: number
    }
  | {
      readonly from: string | undefined
      readonly to: string
      readonly now: Date
    }
)

const SEGMENTS = [0, 1, 2, 3, 4]

/** A score lights segments, time drains a bar: nobody takes the one for the other. */
export function UrgencyMeter({ tone, ...measured }: UrgencyMeterProps) {
  if ('score' in measured) {
    const score = Math.min(100, Math.max(0, measured.score))
    const lit = Math.ceil((score * SEGMENTS.length) / 100)
    return (
      <Meter label="Urgency score" value={score} text={`Urgency ${score} of 100`}>
        {SEGMENTS.map((place) => (
          <span key={place} style={{ background: place < lit ? tone : undefined }} />
        ))}
      </Meter>
    )
  }
  const fraction = drainedFraction(measured.from, measured.to, measured.now)
  if (fraction === null) return null
  const percentage = Math.round(fraction * 100)
  const text = `${percentage}% of the time before this is due has passed`
  return (
    <Meter label="Time elapsed before deadline" value={percentage} text={text}>
      <span>
        <span className="urgency-meter__drained" style={{ width: `${fraction * 100}%`, background: tone }} />
      </span>
    </Meter>
  )
}

interface MeterProps {
  readonly label: string
  readonly value: number
  readonly text: string
  readonly children: ReactNode
}

function Meter({ label, value, text, children }: MeterProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: that element draws a bar of its own
    <div
      className="urgency-meter"
      role="meter"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={value}
      aria-valuetext={text}
    >
      {children}
    </div>
  )
}

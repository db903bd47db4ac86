import './ProgressRing.css'

export interface ProgressRingProps {
  readonly className?: string
  /** Of the square that it is drawn on. It has as many px unless its class says otherwise. */
  readonly size: number
  readonly radius: number
  /** How much of the circle is filled, from its top. */
  readonly percent: number
  readonly isSpinning: boolean
}

/** How far something is. It says nothing by itself: the text beside it does. */
export function ProgressRing({ className = '', size, radius, percent, isSpinning }: ProgressRingProps) {
  const circle = { cx: size / 2, cy: size / 2, r: radius, pathLength: 100 }
  return (
    <svg
      className={`progress-ring ${className}`}
      data-spins={isSpinning}
      width={size}
      height={size}
      viewBox={`0 0 ${size} ${size}`}
      aria-hidden="true"
      focusable="false"
    >
      <circle className="progress-ring__track" {...circle} />
      <circle className="progress-ring__arc" {...circle} strokeDasharray={`${percent} 100`} />
    </svg>
  )
}

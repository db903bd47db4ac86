import { useId } from 'react'
import { dialogInput } from '../../components/dialog/Field.tsx'
import { wholeHour } from '../../components/settings/quiet-window.ts'
import './HourSelect.css'

export interface HourSelectProps {
  readonly label: string
  /** 0 to 23 */
  readonly hour: number
  readonly onChange: (hour: number) => void
}

export function HourSelect({ label, hour, onChange }: HourSelectProps) {
  const id = useId()
  return (
    <div className="hour-select">
      <label htmlFor={id}>{label}</label>
      <select id={id} className={dialogInput} value={hour} onChange={(event) => onChange(Number(event.target.value))}>
        {Array.from({ length: 24 }, (_, each) => (
          <option key={wholeHour(each)} value={each}>
            {wholeHour(each)}
          </option>
        ))}
      </select>
    </div>
  )
}

import { useRef } from 'react'
import type { UpdateState } from '#shared/views/updates.ts'
import { SectionLabel } from '../../../components/SectionLabel.tsx'
import { failureMessage } from '../../../ipc-error-message.ts'
import { useFocusRequest } from '../parts/use-focus-request.ts'
import { SoftwareUpdate, type SoftwareUpdateProps } from './SoftwareUpdate.tsx'

export interface SoftwareUpdatesProps extends Omit<SoftwareUpdateProps, 'update' | 'onCheck'> {
  readonly update: UpdateState | undefined
  readonly onChange: (update: UpdateState) => void
  /** Each new number brings it into view. */
  readonly focusRequest: number | undefined
}

export function SoftwareUpdates({
  update = { phase: 'idle' },
  onChange,
  focusRequest,
  ...panel
}: SoftwareUpdatesProps) {
  const region = useRef<HTMLElement>(null)
  useFocusRequest(focusRequest, region)
  const check = async () => {
    onChange({ phase: 'checking' })
    try {
      onChange(await window.tolvane.checkForUpdate())
    } catch (error) {
      onChange({ phase: 'error', message: failureMessage('Could not check for updates', error) })
    }
  }
  return (
    <section ref={region} className="software-updates" aria-label="Software updates" tabIndex={-1}>
      <SectionLabel>Software updates</SectionLabel>
      <SoftwareUpdate {...panel} update={update} onCheck={check} />
    </section>
  )
}

import { useState } from 'react'
import { Button } from '../../components/Button.tsx'
import type { Attempt } from '../../hooks/use-problem.ts'
import { SettingsCard } from './parts/SettingsCard.tsx'

export interface SidebarCardProps {
  readonly attempt: Attempt
  readonly onLayoutChange: () => void
}

export function SidebarCard({ attempt, onLayoutChange }: SidebarCardProps) {
  const [isReset, setReset] = useState(false)
  const reset = async () => {
    setReset(false)
    const isDone = await attempt(
      () => window.tolvane.sidebarMutate({ kind: 'reset' }),
      'Could not reset the sidebar layout',
    )
    if (!isDone) return
    setReset(true)
    onLayoutChange()
  }
  return (
    <SettingsCard
      title="Sidebar"
      about="Your arrangement is stored, so it survives restarts and updates. This puts the sections, order and hidden rows back to how they shipped — the way out if a section gets hidden or removed by accident."
    >
      <div className="settings-card__actions">
        <Button onClick={reset}>Reset sidebar layout</Button>
        <span className="settings-card__outcome" role="status">
          {isReset && 'Sidebar layout reset.'}
        </span>
      </div>
    </SettingsCard>
  )
}

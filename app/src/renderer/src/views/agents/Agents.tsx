/*
 * Puts the agents' page together and owns one piece of state, the selected agent.
 * `useAgentDetails` supplies the data and the functions that act on it; the selection then picks
 * one agent's settings and figures for the detail card. The card needs details, settings and
 * figures at once, and until then a placeholder stands there. A failure doesn't take away a card
 * that can already be drawn.
 */
import { color } from '@tolvane/ui/color.ts'
import { useRef, useState } from 'react'
import type { StoreStatus } from '#shared/views/status.ts'
import { AgentRecovery } from '../../agents/AgentRecovery.tsx'
import { Button } from '../../components/Button.tsx'
import { ErrorNote } from '../../components/notes/ErrorNote.tsx'
import { ViewHeader } from '../../components/ViewHeader.tsx'
import { useDoubleClicks } from '../../hooks/use-double-clicks.ts'
import { useSteadyRow } from '../../rows/use-steady-row.ts'
import type { Navigate } from '../../window/view-ids.ts'
import { AgentFlow } from './AgentFlow.tsx'
import type { AgentDestination, AgentId } from './agent-presentation.ts'
import { DotChip } from './DotChip.tsx'
import { AgentDetailCard } from './details/AgentDetailCard.tsx'
import { useAgentDetails } from './use-agent-details.ts'
import '../../rows/steady-list.css'
import './Agents.css'

export interface AgentsProps {
  readonly status: StoreStatus | undefined
  readonly onRefresh: () => void
  readonly onNavigate: Navigate<AgentDestination>
}

/** What each agent did, how often it was right, what it has learned, and how it works. */
export function Agents({ status, onRefresh, onNavigate }: AgentsProps) {
  // Whatever else the hook returns is gathered in `runners` and handed to the card as it is. The
  // total is undefined as long as there is no status.
  const { details, settings, failure, reload, retry, ...runners } = useAgentDetails(
    status?.actionsToday.total,
    onRefresh,
  )
  const [selected, setSelected] = useState<AgentId>('reviewer')
  // Looked up on each render, so the card follows both a new selection and newly loaded data.
  const config = settings?.find(({ id }) => id === selected)
  const figures = details?.figures.get(selected)

  // Has to sit on an element around the action rows, since `useSteadyRow` is given it together
  // with their selector.
  const screen = useRef<HTMLDivElement>(null)
  useSteadyRow(screen, '.agent-action')
  // Shown in the error note, and also in the placeholder if the failure left nothing to draw the
  // card from.
  const retryButton = <Button onClick={retry}>Retry loading agent details</Button>
  return (
    <div ref={screen} className="agents steady-list" {...useDoubleClicks()}>
      <ViewHeader
        title="Agents"
        meta="See what each specialist does, what it created, and where it needs your judgement."
        actions={
          <DotChip color={color.ok} title="No agent can send or move mailbox mail.">
            Mail sending is off
          </DotChip>
        }
      />
      {failure && (
        <ErrorNote stays>
          {failure} {retryButton}
        </ErrorNote>
      )}
      <AgentRecovery onChanged={reload} showResolved />
      <AgentFlow settings={settings} figures={details?.figures} selected={selected} onSelect={setSelected} />
      {details && config && figures ? (
        <AgentDetailCard agentId={selected} {...{ config, figures, details, runners, onNavigate }} />
      ) : (
        <div className="agents__placeholder" aria-live="polite">
          {failure ? retryButton : 'Loading agent details…'}
        </div>
      )}
    </div>
  )
}

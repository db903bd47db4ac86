import { useMemo } from 'react'
import type { ActivityItem } from '#shared/views/activity.ts'
import { Button } from '../../../components/Button.tsx'
import { EmptyState } from '../../../components/EmptyState.tsx'
import { plural } from '../../../components/plural.ts'
import { Table } from '../../../rows/Table.tsx'
import { useRowFocus } from '../../../rows/use-row-focus.ts'
import type { Navigate } from '../../../window/view-ids.ts'
import type { AgentDestination, AgentId, AgentPresentation } from '../agent-presentation.ts'
import { recentActionsForAgent } from '../agent-words.ts'
import type { AgentRunners } from '../use-agent-details.ts'
import { ActivityRow } from './ActivityRow.tsx'
import { useRowsInHand } from './use-rows-in-hand.ts'

export interface ActivityPanelProps {
  readonly agent: AgentPresentation
  readonly agentId: AgentId
  /** What is known of all agents, the newest first. */
  readonly actions: readonly ActivityItem[]
  readonly runners: AgentRunners
  readonly onNavigate: Navigate<AgentDestination>
}

export function ActivityPanel({ agent, agentId, actions, runners, onNavigate }: ActivityPanelProps) {
  const { name, actionLabel, destination } = agent
  const { rows, hand } = useRowsInHand(recentActionsForAgent(actions, agentId), actions)
  const rowFocus = useRowFocus(useMemo(() => rows.map(({ id }) => id), [rows]))
  return (
    <>
      <header className="agent-panel__head">
        <div>
          <h3>Recent {name} activity</h3>
          <p>Review its judgement or undo any output that changed local state.</p>
        </div>
        <span className="agent-panel__aside">Latest 12</span>
      </header>
      {rows.length === 0 ? (
        <EmptyState
          title={`No ${name} activity yet`}
          detail="When it runs, every meaningful action will appear here with feedback and undo controls."
          action={
            <Button tone="primary" onClick={() => onNavigate(destination)}>
              {actionLabel}
            </Button>
          }
        />
      ) : (
        <>
          <div className="steady-list__rows" {...hand}>
            <Table label={`Recent ${name} activity`}>
              {rows.map((action, place) => (
                <ActivityRow
                  key={action.id}
                  ref={rowFocus.row(action.id)}
                  action={action}
                  last={place === rows.length - 1}
                  runners={runners}
                />
              ))}
            </Table>
          </div>
          <footer className="agent-panel__foot">
            <p>Showing {plural(rows.length, `${name} action`)}. Recent work from every agent is in Activity log.</p>
            <Button onClick={() => onNavigate('log')}>Open Activity log</Button>
          </footer>
        </>
      )}
    </>
  )
}

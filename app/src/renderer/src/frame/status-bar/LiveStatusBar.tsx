import { pickAgentActivity } from '../../window/agent-runs/agent-run-text.ts'
import { useAgentActivities } from '../../window/agent-runs/use-agent-activities.ts'
import { StatusBar, type StatusBarProps } from './StatusBar.tsx'

/** Follows the agents by itself: while one works that changes every second, and only the strip is drawn anew. */
export function LiveStatusBar(props: Omit<StatusBarProps, 'working'>) {
  return <StatusBar {...props} working={pickAgentActivity(useAgentActivities())} />
}

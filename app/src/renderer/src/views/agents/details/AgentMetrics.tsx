import type { AgentStats } from '#shared/views/agents.ts'
import type { AgentPresentation } from '../agent-presentation.ts'
import { agreementHeadline, agreementNote } from '../agent-words.ts'
import './AgentMetrics.css'

export interface AgentMetricsProps {
  readonly agent: AgentPresentation
  readonly figures: AgentStats
}

export function AgentMetrics({ agent, figures }: AgentMetricsProps) {
  const { name, processedLabel, outputLabel, queueLabel } = agent
  const { processedToday, heldOpen, outputToday, outstanding } = figures
  const result =
    figures.agent === 'reviewer'
      ? { value: heldOpen, note: 'Waiting in Triage' }
      : { value: outputToday, note: 'Useful outputs today' }
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="agent-metrics" role="group" aria-label={`${name} performance summary`}>
      <Metric value={processedToday.toLocaleString()} label={`${processedLabel} today`} note="Inputs examined" />
      <Metric value={result.value.toLocaleString()} label={outputLabel} note={result.note} />
      <Metric value={outstanding.toLocaleString()} label={queueLabel} note="In the next run" />
      <Metric value={agreementHeadline(figures)} label="Agreement" note={agreementNote(figures)} />
    </div>
  )
}

function Metric({ value, label, note }: { readonly value: string; readonly label: string; readonly note: string }) {
  return (
    <p className="agent-metric">
      <span className="agent-metric__value">{value}</span>
      <span className="agent-metric__label">{label}</span>
      <span className="agent-metric__note">{note}</span>
    </p>
  )
}

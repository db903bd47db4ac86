import type { AgentConfig } from '#shared/views/agents.ts'
import { Button } from '../../../components/Button.tsx'
import type { AgentPresentation } from '../agent-presentation.ts'
import { percent } from '../agent-words.ts'
import type { AgentRunners } from '../use-agent-details.ts'
import { PanelCard } from './PanelCard.tsx'
import './ThresholdCard.css'

export interface ThresholdCardProps {
  readonly agent: AgentPresentation
  readonly config: AgentConfig
  /** The threshold that the slider shows, as a fraction. */
  readonly floor: number
  readonly onChooseFloor: (floor: number) => void
  readonly runners: AgentRunners
}

const SAVING = 'threshold'

/** How sure the agent has to be. The slider stores nothing by itself. */
export function ThresholdCard({ agent, config, floor, onChooseFloor, runners }: ThresholdCardProps) {
  const { name, confidenceBehavior } = agent
  const { busy, updateConfig } = runners
  const [stored, chosen] = [percent(config.confidenceFloor), percent(floor)]
  const isStored = chosen === stored
  const save = () => updateConfig(SAVING, () => window.tolvane.setAgentConfidence(config.id, floor))
  return (
    <PanelCard title="Confidence threshold" aside={<span className="threshold__choice">{chosen}</span>} wide>
      <p>{confidenceBehavior}</p>
      <div>
        <input
          type="range"
          className="threshold__slider"
          min={50}
          max={95}
          step={5}
          aria-label={`${name} confidence threshold`}
          aria-valuetext={chosen}
          value={Math.round(floor * 100)}
          onChange={({ target }) => onChooseFloor(target.valueAsNumber / 100)}
        />
        <p className="threshold__ends">
          <span>More independent</span>
          <span>More cautious</span>
        </p>
      </div>
      <div className="agent-panel__foot">
        <p>{isStored ? `Currently ${stored}.` : `Change from ${stored} to ${chosen}.`}</p>
        <Button tone="primary" disabled={busy !== null || isStored} focusableWhenDisabled onClick={save}>
          {busy === SAVING ? 'Saving…' : 'Save threshold'}
        </Button>
      </div>
    </PanelCard>
  )
}

import { Button } from '../../../components/Button.tsx'
import { percent } from '../agent-words.ts'
import { PanelCard } from './PanelCard.tsx'
import type { SettingsPanelProps } from './SettingsPanel.tsx'
import './ThresholdCard.css'

const SAVING = 'threshold'

/** How sure the agent has to be. The slider stores nothing by itself. */
export function ThresholdCard({ agent, config, floor, onChooseFloor, runners }: SettingsPanelProps) {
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

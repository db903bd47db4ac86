import { type Dispatch, type SetStateAction, useId, useMemo, useRef } from 'react'
import type { RuleItem } from '#shared/views/memory.ts'
import { Button } from '../../../components/Button.tsx'
import { dialogInput } from '../../../components/dialog/Field.tsx'
import { Pill } from '../../../components/Pill.tsx'
import { TextArea } from '../../../components/TextArea.tsx'
import { useRowFocus } from '../../../rows/use-row-focus.ts'
import type { AgentRunners } from '../use-agent-details.ts'
import { PanelCard } from './PanelCard.tsx'
import './SharedRules.css'

const MAX_RULE_LENGTH = 500
const ADDING = 'add rule'

export interface SharedRulesProps {
  readonly rules: readonly RuleItem[]
  /** What has been typed of the next one. */
  readonly newRule: string
  readonly onTypeRule: Dispatch<SetStateAction<string>>
  readonly runners: AgentRunners
}

/** The same whichever agent is looked at. */
export function SharedRules({ rules, newRule, onTypeRule, runners: { busy, act } }: SharedRulesProps) {
  const field = useRef<HTMLTextAreaElement>(null)
  const fieldId = useId()
  /** Whoever removes a rule by key is then on the next one, and not on its “Remove”. */
  const rowFocus = useRowFocus(
    useMemo(() => rules.map(({ id }) => id), [rules]),
    { home: () => field.current },
  )
  const length = newRule.trim().length
  const add = async () => {
    const isAdded = await act(ADDING, () => window.tolvane.addRule(newRule))
    if (isAdded) onTypeRule((now) => (now === newRule ? '' : now)) // what was typed meanwhile stays
  }
  return (
    <PanelCard title="Shared rules" aside={<Pill>all agents</Pill>} wide>
      <p>Used verbatim by all five agents. Keep each rule specific and unambiguous.</p>
      {rules.length === 0 && <p>No shared rules yet. Add one when your preference should apply every time.</p>}
      <ul className="shared-rules">
        {rules.map(({ id, text, fromFeedback }) => (
          <li key={id} ref={rowFocus.row(id)} tabIndex={-1}>
            <p className="selectable" dir="auto">
              {text}
            </p>
            {fromFeedback && <Pill tone="waiting">from a correction</Pill>}
            <Button
              tone="danger"
              disabled={busy !== null}
              focusableWhenDisabled
              onClick={() =>
                act(
                  id,
                  () => window.tolvane.removeRule(id),
                  (details) => ({ ...details, rules: details.rules.filter((rule) => rule.id !== id) }),
                )
              }
            >
              {busy === id ? 'Removing…' : 'Remove'}
            </Button>
          </li>
        ))}
      </ul>
      <div className="new-rule">
        <label htmlFor={fieldId}>Add a shared rule</label>
        <TextArea
          id={fieldId}
          inputRef={field}
          className={`${dialogInput} selectable`}
          rows={3}
          dir="auto"
          maxLength={MAX_RULE_LENGTH}
          placeholder="Treat messages from branch managers about staffing as time-sensitive during the last week of the month."
          value={newRule}
          onChange={onTypeRule}
        />
        <div className="new-rule__foot">
          <span className="agent-panel__aside">
            {length}/{MAX_RULE_LENGTH} characters
          </span>
          <Button
            tone="primary"
            disabled={busy !== null || length === 0}
            focusableWhenDisabled={busy !== null}
            onClick={add}
          >
            {busy === ADDING ? 'Adding…' : 'Add shared rule'}
          </Button>
        </div>
      </div>
    </PanelCard>
  )
}

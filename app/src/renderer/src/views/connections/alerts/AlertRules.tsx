/*
 * Lists the notification rules as small forms, with one more for a new rule below them. No form
 * changes the list itself: it hands onChange a function that does the work and resolves to all
 * rules as they then stand, and the owner passes those back in. One isBusy disables the buttons of
 * all forms, while typing in them stays possible.
 */
import type { FormEvent } from 'react'
import type { NotificationRuleItem } from '#shared/views/notifications.ts'
import { Button } from '../../../components/Button.tsx'
import { dialogInput } from '../../../components/dialog/Field.tsx'
import { CardPart } from '../parts/SettingsCard.tsx'
import { useUnsavedText } from './use-unsaved-text.ts'
import './AlertRules.css'

/**
 * The card's text and the placeholder of the full list spell this number out, so they have to
 * change with it.
 */
const MOST_RULES = 20
/**
 * Used as maxLength, which counts UTF-16 code units, so an emoji takes two or more.
 */
const LONGEST_RULE = 500

/** Gives the rules as they are then. */
type RuleChange = () => Promise<readonly NotificationRuleItem[]>

export interface AlertRulesProps {
  readonly rules: readonly NotificationRuleItem[]
  readonly isBusy: boolean
  readonly onChange: (work: RuleChange) => void
}

/** What the user wants to hear of, in their own words. */
export function AlertRules({ rules, isBusy, onChange }: AlertRulesProps) {
  return (
    <CardPart
      title="Notification rules"
      about="Up to 20 natural-language rules. They are checked by the existing Reviewer pass, without an extra AI call. Examples: “Alert me when our insurer writes” or “Notify me about lease renewals.”"
    >
      <div className="alert-rules">
        {rules.map((rule) => (
          <Rule key={rule.id} rule={rule} isBusy={isBusy} onChange={onChange} />
        ))}
        <NewRule isFull={rules.length >= MOST_RULES} isBusy={isBusy} onChange={onChange} />
      </div>
    </CardPart>
  )
}

interface RuleProps extends Pick<AlertRulesProps, 'isBusy' | 'onChange'> {
  readonly rule: NotificationRuleItem
}

function Rule({ rule, isBusy, onChange }: RuleProps) {
  const [text, setText] = useUnsavedText(rule.id, rule.text)
  // Spaces around the text do not count as a change: " lease " against a stored "lease" leaves
  // Save disabled. What save sends is the text as typed, without trimming.
  const isSame = text.trim() === rule.text
  const save = (event: FormEvent) => {
    // Without this the browser would submit the form itself and load the page anew.
    event.preventDefault()
    onChange(() => window.tolvane.updateNotificationRule(rule.id, text))
  }
  return (
    <form className="alert-rules__rule" onSubmit={save}>
      <input
        className={`${dialogInput} selectable`}
        aria-label="Notification rule"
        maxLength={LONGEST_RULE}
        required
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <Button type="submit" disabled={isBusy || isSame} focusableWhenDisabled>
        Save
      </Button>
      <Button
        tone="danger"
        aria-label={`Remove “${rule.text}”`}
        disabled={isBusy}
        focusableWhenDisabled
        onClick={() => onChange(() => window.tolvane.removeNotificationRule(rule.id))}
      >
        Remove
      </Button>
    </form>
  )
}

interface NewRuleProps extends Pick<AlertRulesProps, 'isBusy' | 'onChange'> {
  /**
   * True from the twentieth rule on: with 19 there is room for one more, with 20 both the input
   * and the button are off.
   */
  readonly isFull: boolean
}

function NewRule({ isFull, isBusy, onChange }: NewRuleProps) {
  // There is no rule id yet, so the fixed key 'new' takes its place.
  const [text, setText] = useUnsavedText('new', '')
  const add = (event: FormEvent) => {
    event.preventDefault()
    onChange(async () => {
      // Awaited before the input is cleared, so a failed add throws here and the text stays for
      // another try. The text is the one from the moment of submitting.
      const rules = await window.tolvane.addNotificationRule(text)
      setText((now) => (now === text ? '' : now)) // what was typed meanwhile stays
      return rules
    })
  }
  // The button stays focusable just while busy, so the focus is not lost during the wait; with an
  // empty text or a full list it is plainly disabled.
  return (
    <form className="alert-rules__rule" onSubmit={add}>
      <input
        className={`${dialogInput} selectable`}
        aria-label="New notification rule"
        placeholder={isFull ? '20-rule limit reached' : 'Write a notification rule…'}
        maxLength={LONGEST_RULE}
        required
        disabled={isFull}
        value={text}
        onChange={(event) => setText(event.target.value)}
      />
      <Button
        type="submit"
        tone="primary"
        disabled={isBusy || isFull || text.trim() === ''}
        focusableWhenDisabled={isBusy}
      >
        Add rule
      </Button>
    </form>
  )
}

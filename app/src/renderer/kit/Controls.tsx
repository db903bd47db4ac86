/*
 * Buttons, tabs, segments, chips, switches and form fields are laid out in their variants, with
 * sample data from the constants at the top. The tabs, the segments and two of the switches are
 * live, each backed by local state, so a choice is seen to take effect. The text fields are left
 * uncontrolled, so the browser keeps what is typed in them.
 */
import { color } from '@tolvane/ui/color.ts'
import { useState } from 'react'
import { Button, type ButtonTone } from '../src/components/Button.tsx'
import { Card } from '../src/components/Card.tsx'
import { Dot } from '../src/components/Dot.tsx'
import { dialogInput, Field } from '../src/components/dialog/Field.tsx'
import { ExternalLink } from '../src/components/ExternalLink.tsx'
import { Keycap } from '../src/components/Keycap.tsx'
import { Pill } from '../src/components/Pill.tsx'
import { Segments } from '../src/components/Segments.tsx'
import { SettingRow } from '../src/components/settings/SettingRow.tsx'
import { Toggle } from '../src/components/settings/Toggle.tsx'
import { type Tab, Tabs } from '../src/components/Tabs.tsx'
import { Specimen } from './Specimen.tsx'

/**
 * Each tone gets a row of three buttons: enabled, disabled, and disabled but still focusable.
 */
const TONES: readonly ButtonTone[] = ['default', 'primary', 'danger']
/**
 * The counts cover a large number, a small one, zero, and none at all. Zero and a missing count
 * are different cases, so keep one tab of each.
 */
const TABS: readonly Tab[] = [
  { id: 'all', label: 'All', count: 1320 },
  { id: 'decision', label: 'Needs decision', count: 20 },
  { id: 'reply', label: 'Needs reply', count: 0 },
  { id: 'fyi', label: 'FYI' },
]

/**
 * With 'as const' the ids keep their literal types 'month' and 'week'. Widened to string, they
 * would no longer fit setMode, which takes only those two.
 */
const MODES = [
  ['month', 'Month'],
  ['week', 'Week'],
] as const

export function Controls() {
  // Both rows of tabs write this state, but only the first reads it. The second is given undefined
  // and so shows the case where no tab is active; a click in it moves the mark in the first row.
  const [tab, setTab] = useState('all')
  const [mode, setMode] = useState<'month' | 'week'>('month')
  return (
    <>
      {TONES.map((tone) => (
        <Specimen key={tone} name={`Button, ${tone}`}>
          <Button tone={tone}>Write replies</Button>
          <Button tone={tone} disabled>
            Disabled
          </Button>
          <Button tone={tone} disabled focusableWhenDisabled>
            Saving…
          </Button>
        </Specimen>
      ))}
      <Specimen name="Tabs" stacked>
        <Tabs tabs={TABS} active={tab} onSelect={setTab} note="j k move · e done · r reply · z undo" />
        <Tabs tabs={TABS} active={undefined} onSelect={setTab} />
      </Specimen>
      <Specimen name="Segments">
        <Segments label="Show" options={MODES} active={mode} onChoose={setMode} />
      </Specimen>
      <Specimen name="Chips and dots">
        <Pill>paused</Pill>
        <Pill tone="accent">draft</Pill>
        <Pill tone="decision">overdue</Pill>
        <Pill tone="waiting" title="Someone else has the matter">
          waiting
        </Pill>
        <Keycap>esc</Keycap>
        <Dot color={color.ok} title="Connected" />
        <Dot color={color.waiting} />
        <Dot color={color.decision} />
        <Dot color={color.accent} />
        <ExternalLink href="https://example.org">A link to the outside</ExternalLink>
      </Specimen>
      <Specimen name="Settings" stacked>
        <Settings />
      </Specimen>
      <Specimen name="Fields" stacked>
        <Card style={{ display: 'grid', gap: 12, maxWidth: 460 }}>
          <Field label="Title">
            <input className={dialogInput} placeholder="What has to be done" />
          </Field>
          <div style={{ display: 'flex', gap: 12 }}>
            <Field label="Owner" grow>
              <input className={dialogInput} defaultValue="Ana Lindqvist" />
            </Field>
            <Field label="Due">
              <input className={dialogInput} type="date" style={{ width: 150 }} />
            </Field>
          </div>
          <Field label="Details">
            <textarea className={dialogInput} rows={3} style={{ resize: 'vertical' }} />
          </Field>
          <Field label="Not now">
            <input className={dialogInput} disabled defaultValue="Disabled" />
          </Field>
        </Card>
      </Specimen>
    </>
  )
}

/**
 * Two live switches hang on one boolean and are opposites. At the start isOn is true, so 'Urgent
 * mail' is on and 'Evening digest' is off. Switching the digest on calls setIsOn(false), which
 * turns the urgent one off in the same render. The last two are fixed, one on and one off, and
 * disabled, so their onChange has nothing to do.
 */
function Settings() {
  const [isOn, setIsOn] = useState(true)
  return (
    <div style={{ overflow: 'hidden', border: '1px solid var(--border)', borderRadius: 'var(--radius-2xl)' }}>
      <SettingRow title="Urgent mail" detail="Tells you at once when a thread can’t wait.">
        <Toggle on={isOn} label="Urgent mail" onChange={setIsOn} />
      </SettingRow>
      <SettingRow title="Evening digest" detail="What is left open, at 18:00.">
        <Toggle on={!isOn} label="Evening digest" onChange={(on) => setIsOn(!on)} />
      </SettingRow>
      <SettingRow title="Quiet hours" detail="20:00 to 06:00">
        <Toggle on label="Quiet hours" onChange={() => {}} disabled />
      </SettingRow>
      <SettingRow title="Alerts elsewhere" detail="No other place is connected." last>
        <Toggle on={false} label="Alerts elsewhere" onChange={() => {}} disabled />
      </SettingRow>
    </div>
  )
}

/*
 * Lets the user store, test and remove a Jev key and choose the stages that use it. The loaded
 * status comes from the parent and is the single source for what the controls show. Every write
 * goes through `change`, which runs the bridge call, keeps its sentence as the outcome and then
 * reads the status again. So no handler here touches the status itself, and a switch moves when
 * the new status arrives.
 */
import type { JevStage, JevStatus } from '#shared/jev.ts'
import { Button } from '../../../components/Button.tsx'
import { formatWhen } from '../../../components/format-when.ts'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import type { Loaded } from '../../../hooks/use-loaded.ts'
import { Choice } from '../parts/Choice.tsx'
import { CardPart } from '../parts/SettingsCard.tsx'
import { JevKeyForm } from './JevKeyForm.tsx'
import { JevUsage } from './JevUsage.tsx'
import { jevStatusLine } from './jev-words.ts'
import { useJevChanges } from './use-jev-changes.ts'
import './JevConnection.css'

/**
 * The first of each pair is both the field read from the status and the stage sent to the bridge.
 * The order is the order on screen.
 */
const STAGES: readonly (readonly [JevStage, string])[] = [
  ['review', 'Reviewer · category, urgency, and safety'],
  ['sort', 'Sorter · branch and vendor labels'],
]

/** The outside service that classifies mail faster, for those who have a key. */
export function JevConnection({ jev }: { readonly jev: Loaded<JevStatus> }) {
  const { isBusy, outcome, problem, change, refresh } = useJevChanges(jev)
  const status = jev.value
  // Until the status has been read this counts as having no key, which keeps the test, the removal
  // and the stages disabled.
  const hasKey = status?.configured ?? false
  // The sentence is returned after the bridge call has succeeded. If the call is refused, the
  // confirmation is not reached and `problem` speaks instead.
  const saveKey = (key: string) =>
    change(async () => {
      await window.tolvane.saveJevKey(key)
      return 'Key saved securely. Test the connection, then enable the stages you want.'
    })
  // What the check reports is shown as it is, so the sentence comes from the bridge and not from
  // here.
  const test = () => change(async () => (await window.tolvane.checkJev()).message)
  const removeKey = () =>
    change(async () => {
      await window.tolvane.removeJevKey()
      return 'Key removed. Reviewer and Sorter use their original routes.'
    })
  const setStage = (stage: JevStage, isOn: boolean) =>
    change(async () => {
      await window.tolvane.setJevStage(stage, isOn)
      // An empty outcome shows no line: the switch itself tells the result once the status has
      // been read again.
      return ''
    })
  return (
    <section className="jev-connection" aria-label="Jev email classification">
      <CardPart
        title="Jev email classification"
        about="Optional faster classification using your own TypeSafe API key. Enabled stages send bounded email text, extracted attachment text, your rules, and relevant memory to TypeSafe. Codex supplies detailed explanations, deadlines, new labels, and fallback when needed. TypeSafe usage is billed to your account."
      />
      {status?.hasAddress === false && <NoAddress />}
      <p role="status">{jevStatusLine(status)}</p>
      {status?.retryAt != null && <p>Jev can retry after {formatWhen(new Date(status.retryAt).toISOString())}.</p>}
      <JevKeyForm hasKey={hasKey} isBusy={isBusy} onSave={saveKey} />
      <div className="settings-card__actions">
        <Button disabled={isBusy || !hasKey} focusableWhenDisabled onClick={test}>
          Test Jev
        </Button>
        <Button disabled={isBusy || !hasKey} focusableWhenDisabled onClick={removeKey}>
          Remove key
        </Button>
        <Button disabled={isBusy} focusableWhenDisabled onClick={refresh}>
          Refresh status
        </Button>
      </div>
      <fieldset className="jev-connection__stages" disabled={!hasKey}>
        <legend>Use Jev for</legend>
        {STAGES.map(([stage, label]) => (
          <Choice
            key={stage}
            isOn={status?.[stage] ?? false}
            isBusy={isBusy}
            onChange={(isOn) => setStage(stage, isOn)}
          >
            {label}
          </Choice>
        ))}
      </fieldset>
      {outcome && <p role="status">{outcome}</p>}
      {problem && <ErrorNote>{problem}</ErrorNote>}
      {status && <JevUsage jev={status} />}
    </section>
  )
}

/**
 * Shown when the status says outright that there is no address. A status still loading gives
 * undefined, which the strict comparison with false leaves out, so the note does not flash up at
 * the start.
 */
function NoAddress() {
  // A failure to show the file is dropped on purpose, and the catch keeps it from becoming an
  // unhandled rejection.
  const showFile = () => void window.tolvane.revealEnvFile().catch(() => {}) // the text names it either way
  return (
    <div className="jev-connection__address">
      <p>
        Nothing is sent to Jev yet: this installation doesn’t know its address. Write it into the .env file as
        TOLVANE_JEV_URL, then restart TolvaneMail.
      </p>
      <Button onClick={showFile}>Show the file</Button>
    </div>
  )
}

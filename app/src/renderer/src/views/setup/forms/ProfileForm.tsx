/*
 * Asks for the four texts of the profile and stores them. The boxes are filled once from the
 * profile prop, with the defaults left empty. Saving trims the texts, hands them to setProfile,
 * and passes the answer on to onSaved. The button is disabled during a save and for as long as
 * profileDone refuses the texts.
 */
import { useState } from 'react'
import { DEFAULT_PROFILE } from '#shared/default-profile.ts'
import type { Profile } from '#shared/views/preferences.ts'
import { Button } from '../../../components/Button.tsx'
import { dialogInput } from '../../../components/dialog/Field.tsx'
import { ErrorNote } from '../../../components/notes/ErrorNote.tsx'
import { PROFILE_FIELDS, profileDone } from '../../../components/settings/profile-done.ts'
import { useAction } from '../../../hooks/use-action.ts'
import './Field.css'
import './ProfileForm.css'

export interface ProfileFormProps {
  /**
   * Read for the first render alone: a later change of this prop leaves the boxes as they are.
   */
  readonly profile: Profile
  /** With the profile as it is stored now. */
  readonly onSaved: (profile: Profile) => void
}

/**
 * The order here has no effect on the form; the boxes follow PROFILE_FIELDS.
 */
const LABELS: Record<keyof Profile, { readonly label: string; readonly hint: string }> = {
  role: { label: 'Your role', hint: 'COO' },
  company: { label: 'Company', hint: 'Northwind Traders' },
  jurisdiction: { label: 'Where you operate', hint: 'Vellmark, Canada' },
  descriptor: { label: 'The company, in a sentence', hint: 'a regional industrial distributor' },
}

/** Who the agents work for. */
export function ProfileForm({ profile, onSaved }: ProfileFormProps) {
  const [texts, setTexts] = useState(() => withoutDefaults(profile))
  const { running, failure, run } = useAction<'save'>()
  const isSaving = running !== null
  const save = () =>
    run('save', async () => {
      const stored = await window.tolvane.setProfile(trimmed(texts))
      // Each change of a box makes a new object, so the same identity means that nobody has typed
      // since this save began.
      setTexts((now) => (now === texts ? stored : now)) // what was typed meanwhile stays
      onSaved(stored)
    })
  return (
    <div className="profile-form">
      <div className="profile-form__fields">
        {PROFILE_FIELDS.map((field) => (
          <label key={field} className="setup-field" data-field={field}>
            <span className="setup-field__label">{LABELS[field].label} · required</span>
            <input
              className={`${dialogInput} selectable`}
              required
              placeholder={LABELS[field].hint}
              value={texts[field]}
              onChange={(event) => setTexts({ ...texts, [field]: event.target.value })}
            />
          </label>
        ))}
      </div>
      <p className="profile-form__reason">
        All four fields are required before mailbox sign-in because sync starts automatic agent work.
      </p>
      {failure && <ErrorNote>{failure}</ErrorNote>}
      <Button tone="primary" disabled={isSaving || !profileDone(texts)} focusableWhenDisabled={isSaving} onClick={save}>
        {isSaving ? 'Saving…' : 'Save and continue'}
      </Button>
    </div>
  )
}

/** The defaults say nothing about this user: an empty box asks better than a text that has to be deleted first. */
function withoutDefaults(profile: Profile): Profile {
  // Compared field by field: a profile with its own role and the default company shows the role
  // and leaves the company empty.
  return mapFields((field) => (profile[field] === DEFAULT_PROFILE[field] ? '' : profile[field]))
}

/**
 * Applied on the way to the store, so spaces stay in the boxes while the user is typing.
 */
function trimmed(texts: Profile): Profile {
  return mapFields((field) => texts[field].trim())
}

function mapFields(text: (field: keyof Profile) => string): Profile {
  return {
    role: text('role'),
    company: text('company'),
    descriptor: text('descriptor'),
    jurisdiction: text('jurisdiction'),
  }
}

import type { Profile } from '#shared/views/preferences.ts'
import type { Attempt } from '../../hooks/use-problem.ts'
import { ProfileField } from './ProfileField.tsx'
import { SettingsCard } from './parts/SettingsCard.tsx'
import './ProfileCard.css'

export interface ProfileCardProps {
  readonly profile: Profile
  readonly attempt: Attempt
  /** With the profile as it is stored now. */
  readonly onSaved: (profile: Profile) => void
}

const FIELDS = [
  { field: 'role', label: 'Role', hint: 'COO' },
  { field: 'company', label: 'Company', hint: 'Northwind Traders' },
  { field: 'jurisdiction', label: 'Where you operate', hint: 'Vellmark, Canada' },
  { field: 'descriptor', label: 'In a sentence', hint: 'a regional industrial distributor' },
] as const

export function ProfileCard({ profile, attempt, onSaved }: ProfileCardProps) {
  const save = (change: Partial<Profile>) =>
    attempt(async () => onSaved(await window.tolvane.setProfile(change)), 'Could not save the work profile')
  return (
    <SettingsCard
      title="Who the agents work for"
      about="This is not a label. It is what makes a forklift lease a capital decision rather than a purchase order, and a near miss a regulatory matter rather than an incident report — so installing this for a different executive means changing the role here first. Where you operate decides which regulator a safety thread is about, and safety is the one flag that reaches you overnight."
    >
      <div className="profile-card__fields">
        {FIELDS.map(({ field, label, hint }) => (
          <ProfileField
            key={field}
            label={label}
            hint={hint}
            stored={profile[field]}
            onSave={(text) => save({ [field]: text })}
          />
        ))}
      </div>
      <p className="profile-card__stored" role="status">
        the {profile.role} of {profile.company}, {profile.descriptor} · applies to the next run
      </p>
    </SettingsCard>
  )
}

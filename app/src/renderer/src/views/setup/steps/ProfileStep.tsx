import type { Profile } from '#shared/views/preferences.ts'
import { ProfileForm } from '../forms/ProfileForm.tsx'
import { Step } from '../Step.tsx'
import type { SetupProgress } from '../setup-progress.ts'

export interface ProfileStepProps {
  readonly progress: SetupProgress
  readonly profile: Profile | undefined
  readonly onSaved: (profile: Profile) => void
}

export function ProfileStep({ progress, profile, onSaved }: ProfileStepProps) {
  return (
    <Step
      number={1}
      state={progress.steps.profile}
      title={progress.profileComplete ? 'The agents know who they work for' : 'Tell the agents who they work for'}
      detail="This is not a label. It decides what the agents treat as urgent: it is what makes a forklift lease a capital decision rather than a purchase order, and a near miss a regulatory matter rather than an incident report. Where you operate decides which regulator a safety thread is about — and safety is the one flag that reaches you overnight, through quiet hours."
      stacked
      action={profile && <ProfileForm profile={profile} onSaved={onSaved} />}
    />
  )
}

import type { Autonomy, AutonomyAvailability } from '#shared/views/agents.ts'

/** From the shortest leash to the longest: the order in which they are shown. */
export const ORDER: readonly Autonomy[] = ['suggest', 'draft', 'auto_low_risk']

export const LABELS: Record<Autonomy, string> = {
  suggest: 'Suggest only',
  draft: 'Draft, I approve',
  auto_low_risk: 'Auto-send low risk',
}

/** What an agent may do at this level. */
export function autonomyMeaning(level: Autonomy, { unavailable }: AutonomyAvailability): string {
  switch (level) {
    case 'suggest':
      return 'Recommends the next step and leaves it to you.'
    case 'draft':
      return 'Prepares the work inside TolvaneMail for your approval.'
    case 'auto_low_risk':
      return unavailable.auto_low_risk
        ? 'Locked in this release — no agent can send email.'
        : 'Sends only work the agent considers low risk.'
  }
}

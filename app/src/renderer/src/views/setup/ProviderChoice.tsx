import { providerLabel } from '#shared/text/mailbox-labels.ts'
import type { MailProvider } from '#shared/views/connection.ts'
import './ProviderChoice.css'

export interface ProviderChoiceProps {
  readonly chosen: MailProvider
  readonly disabled: boolean
  readonly onChoose: (provider: MailProvider) => void
}

const PROVIDERS: readonly MailProvider[] = ['microsoft', 'google']

export function ProviderChoice({ chosen, disabled, onChoose }: ProviderChoiceProps) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div className="provider-choice" role="group" aria-label="Mailbox">
      {PROVIDERS.map((provider) => (
        <button
          key={provider}
          type="button"
          className="provider-choice__provider"
          aria-pressed={provider === chosen}
          disabled={disabled}
          onClick={() => onChoose(provider)}
        >
          {providerLabel(provider)}
        </button>
      ))}
    </div>
  )
}

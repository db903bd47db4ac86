/*
 * Lists the model providers behind the routes with their state, and offers the Codex sign-in where
 * it is needed. Several routes can share a provider, so the list is reduced to one entry per
 * target before it is drawn.
 */
import { color } from '@tolvane/ui/color.ts'
import type { ProviderRoute } from '#shared/views/model-routes.ts'
import { CodexSignIn } from '../../../components/settings/CodexSignIn.tsx'
import { StatusRow } from '../parts/StatusRow.tsx'
import './ProviderList.css'

export interface ProviderListProps {
  readonly routes: readonly ProviderRoute[]
  readonly isConnecting: boolean
  readonly onConnectCodex: () => void
}

/** Each provider once, however many stages it serves. */
export function ProviderList({ routes, isConnecting, onConnectCodex }: ProviderListProps) {
  // A route stays if it is the first with its target. For codex-cli, claude-cli, codex-cli the
  // first matches are at 0, 1 and 0, so the third is dropped. The first route's availability and
  // detail therefore speak for its whole provider.
  const providers = routes.filter(({ target }, index) => routes.findIndex((route) => route.target === target) === index)
  return (
    <ul className="provider-list">
      {providers.map((provider) => (
        <li key={provider.target} data-available={provider.available}>
          <StatusRow
            color={provider.available ? color.ok : color.warn}
            title={
              <>
                {nameOf(provider)}{' '}
                <span className="provider-list__state">{provider.available ? 'connected' : 'needs attention'}</span>
              </>
            }
            detail={provider.available ? provider.detail : provider.reason}
          >
            {provider.target === 'codex-cli' && !provider.available && (
              <CodexSignIn isConnecting={isConnecting} onConnect={onConnectCodex} />
            )}
          </StatusRow>
        </li>
      ))}
    </ul>
  )
}

/**
 * Targets other than the two command-line clients have no name of their own here and go by their
 * model.
 */
function nameOf({ target, model }: ProviderRoute): string {
  if (target === 'codex-cli') return 'Codex'
  return target === 'claude-cli' ? 'Claude Code' : model
}

import type { MailProvider } from '#shared/views/connection.ts'
import { ExternalLink } from '../../components/ExternalLink.tsx'
import { mailboxAccessCopy } from '../../components/settings/mailbox-access.ts'
import './Introduction.css'

export interface IntroductionProps {
  readonly provider: MailProvider
  readonly isSignedIn: boolean
  readonly canSend: boolean
}

/** Our own pages. One without an address isn't published yet, and isn't shown. */
const PAGES: readonly { readonly name: string; readonly address: string }[] = [
  { name: 'Privacy notice', address: '' },
  { name: 'Terms', address: '' },
  { name: 'Accessibility and assistance', address: '' },
]

/** What becomes of the user's mail, before they connect any. */
export function Introduction({ provider, isSignedIn, canSend }: IntroductionProps) {
  const published = PAGES.filter(({ address }) => address !== '')
  return (
    <div className="setup-introduction">
      <p>
        Mail is mirrored into an encrypted database on this PC. When an agent analyzes a thread, its subject, sender,
        message body and relevant context are sent to the configured AI provider. The default is OpenAI through your
        Codex sign-in; configured Claude or API routes use Anthropic. {mailboxAccessCopy(provider, isSignedIn, canSend)}
      </p>
      {published.length > 0 && (
        <ul className="setup-introduction__pages">
          {published.map(({ name, address }) => (
            <li key={name}>
              <ExternalLink href={address}>{name}</ExternalLink>
            </li>
          ))}
        </ul>
      )}
    </div>
  )
}

/*
 * Explains how to set up a Google Cloud project for Gmail and takes the client ID and secret that
 * it yields. The texts, the saving and the display of a failure belong to IdForm, which calls
 * onSaved after saveGoogleConfig has succeeded.
 */
import { ExternalLink } from '../../../components/ExternalLink.tsx'
import { IdForm } from './IdForm.tsx'
import { Value } from './Value.tsx'

/**
 * The three links below append a path that begins with a slash, so this has to end without one.
 */
const CONSOLE = 'https://console.cloud.google.com'

/** Makes this application known to Google. */
export function GoogleForm({ onSaved }: { readonly onSaved: () => Promise<void> }) {
  // The labels do more than name the boxes. When both are filled and the save is refused, IdForm
  // looks for each label in the failure text, ignoring case: a message that mentions the client
  // secret marks the second box and moves the focus there. A label reworded here without the
  // messages loses that. The secret is masked, which also makes its box a password input.
  return (
    <IdForm
      first={{ label: 'Client ID', placeholder: '000000000000-xxxxxxxx.apps.googleusercontent.com' }}
      second={{ label: 'Client secret', placeholder: 'GOCSPX-…', masked: true }}
      save={(clientId, clientSecret) => window.tolvane.saveGoogleConfig(clientId, clientSecret)}
      onSaved={onSaved}
    >
      <ol className="id-form__steps">
        <li>
          <ExternalLink href={`${CONSOLE}/projectcreate`}>Create a Google Cloud project</ExternalLink> — free, and no
          card required.
        </li>
        <li>
          <ExternalLink href={`${CONSOLE}/apis/library/gmail.googleapis.com`}>Enable the Gmail API</ExternalLink> on it.
          Without this every request fails with “has not been used in project”.
        </li>
        <li>
          On the OAuth consent screen: User type <strong>External</strong>, add the scope <Value>gmail.modify</Value>.
          That one scope covers reading, sending and signature import.
        </li>
        <li>
          Under Audience choose <strong>Publish app</strong>. You need no verification for yourself. As long as the app
          is in Testing, Google ends your sign-in every seven days.
        </li>
        <li>
          <ExternalLink href={`${CONSOLE}/apis/credentials`}>Create credentials</ExternalLink> → OAuth client ID →
          Application type <strong>Desktop app</strong>. Not “Web application”, which would demand registered redirect
          URIs and reject the loopback.
        </li>
        <li>
          Paste the client ID and secret it gives you above. If you set this project up earlier with the old{' '}
          <Value>gmail.readonly</Value> and <Value>gmail.send</Value> scopes, add <Value>gmail.modify</Value> on its
          consent screen, then disconnect and reconnect Gmail once so Google asks for it.
        </li>
      </ol>
      <p className="id-form__remark">
        Expect “Google hasn’t verified this app” when you sign in — the button you want is behind{' '}
        <strong>Advanced → Go to TolvaneMail (unsafe)</strong>. That is normal for an app of your own, and is not a sign
        anything is wrong.
      </p>
    </IdForm>
  )
}

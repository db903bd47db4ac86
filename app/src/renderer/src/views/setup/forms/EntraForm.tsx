/*
 * Explains how to register the application with Microsoft and takes the two ids that come out of
 * it. IdForm holds the texts and the saving; this component gives it the labels, the call that
 * stores the ids and a button that shows the file they are kept in.
 */
import { Button } from '../../../components/Button.tsx'
import { ExternalLink } from '../../../components/ExternalLink.tsx'
import { IdForm } from './IdForm.tsx'
import { Value } from './Value.tsx'

const APP_REGISTRATIONS =
  'https://entra.microsoft.com/#view/Microsoft_AAD_RegisteredApps/ApplicationsListBlade/quickStartType~/null/sourceType/Microsoft_AAD_IAM'

export interface EntraFormProps {
  /** The file that the ids are kept in. */
  readonly envPath: string
  /**
   * IdForm awaits it after the save and within the same action, so its promise should settle once
   * the new ids are known.
   */
  readonly onSaved: () => Promise<void>
}

/** Makes this application known to Microsoft. */
export function EntraForm({ envPath, onSaved }: EntraFormProps) {
  // The catch keeps a failed call from ending as an unhandled rejection.
  const showFile = () => void window.tolvane.revealEnvFile().catch(() => {}) // its path stands below either way
  // The placeholder common is a hint and no default. While the tenant is blank the save button
  // stays disabled, and Enter passes the texts to save as they were typed, untrimmed.
  return (
    <IdForm
      first={{ label: 'Application (client) ID' }}
      second={{ label: 'Directory (tenant) ID', placeholder: 'common' }}
      save={(clientId, tenantId) => window.tolvane.saveGraphConfig(clientId, tenantId)}
      onSaved={onSaved}
      otherButton={<Button onClick={showFile}>Show the file</Button>}
    >
      <ol className="id-form__steps">
        <li>
          <ExternalLink href={APP_REGISTRATIONS}>Open the Entra portal</ExternalLink> → App registrations → New
          registration.
        </li>
        <li>
          Supported account types: choose the one that <strong>includes personal Microsoft accounts</strong>. A personal
          address (outlook.com, hotmail.com, live.com) cannot sign in without it.
        </li>
        <li>
          Redirect URI: platform <strong>Public client/native (mobile &amp; desktop)</strong>, value{' '}
          <Value>http://localhost:8400</Value>.
        </li>
        <li>Register, then Authentication → Allow public client flows → Yes.</li>
        <li>
          From Overview, copy <strong>Application (client) ID</strong> — not the Object ID above it.
        </li>
        <li>
          For the tenant, paste <Value>common</Value> to accept both personal and work accounts,{' '}
          <Value>consumers</Value> if the registration is for personal accounts only, or your Directory (tenant) ID for
          work only.
        </li>
      </ol>
      <p className="id-form__path selectable">saved to {envPath}</p>
    </IdForm>
  )
}

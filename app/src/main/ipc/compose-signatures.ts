/*
 * Reads, sets and imports the signature of the connected mailbox. Setting and importing also take
 * the address that the window expects, because another mailbox may have been connected since it
 * was opened. That check comes before anything is written or fetched.
 */
import { GmailMailSource } from '@tolvane/gmail/gmail-mail-source.ts'
import type { ComposeCalls } from '#shared/bridge.ts'
import type { Services } from '../boot.ts'
import { isGoogle } from '../mailbox/account-rules.ts'
import { importGmailSignatureText } from '../sending/signature-import.ts'
import { assertSignatureMailbox } from '../sending/signature-mailbox.ts'
import { asText, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'

type SignatureCalls = Pick<ComposeCalls, 'signature' | 'setSignature' | 'importGmailSignature'>

/** Each mailbox has a signature of its own. These are about the connected one. */
export function signatureHandlers({ accounts, session, settings }: Services): Handlers<SignatureCalls> {
  // Looked up with each call, so a mailbox connected later is found without building the handlers
  // again.
  const signatureAccount = () => accounts.primary() ?? refuse('Connect a mailbox to use a signature.')
  return {
    signature: () => settings.signature(signatureAccount().id),
    setSignature: (given, expectedEmail) => {
      const text = asText(given) ?? refuse('A signature must be text.')
      // Id and address come from one lookup, so the mailbox that is checked is also the one
      // written to.
      const { id, email } = signatureAccount()
      assertSignatureMailbox(expectedEmail, email)
      return settings.setSignature(id, text)
    },
    importGmailSignature: async (expectedEmail) => {
      const account = signatureAccount()
      assertSignatureMailbox(expectedEmail, account.email)
      if (!isGoogle(account)) refuse('Import from Gmail needs a connected Gmail mailbox.')
      const { source } = session
      // A Google account can be stored before its session has a Gmail source, so the account alone
      // doesn't show that the import can run.
      if (!(source instanceof GmailMailSource)) {
        refuse('Gmail is still connecting. Try the import again in a moment.')
      }
      // Only fetches the text and returns it. Keeping it takes a call of setSignature.
      return importGmailSignatureText({ signatureHtml: () => source.primarySignatureHtml() })
    },
  }
}

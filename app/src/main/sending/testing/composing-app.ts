import { openStore } from '@tolvane/core/db/store.ts'
import { Journal } from '@tolvane/core/journal.ts'
import type { MailProvider, MailSource } from '@tolvane/core/mail-source.ts'
import { ComposeRepo } from '@tolvane/core/repos/compose/compose.ts'
import type { ComposeDraft } from '@tolvane/core/repos/compose/compose-draft.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import { connectedSource as connectGmail } from '@tolvane/testkit/gmail/connected-source.ts'
import { connectedSource as connectOutlook } from '@tolvane/testkit/graph/connected-source.ts'
import type { FakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import type { ComposeModeView } from '#shared/views/compose.ts'
import { ComposeSender } from '../compose-sender.ts'
import { composeDraftInput } from '../new-draft.ts'

const QUESTION: FakeMail = {
  subject: 'Offer',
  from: 'Bea Ortega <bea@elsewhere.example>',
  html: '<p>How much is it?</p><img src="cid:logo">',
  attachments: [
    { name: 'plan.pdf', contentType: 'application/pdf', content: 'The plan' },
    { name: 'logo.png', contentType: 'image/png', content: 'The logo', contentId: 'logo' },
  ],
}

/** What composing and sending needs, on a fake mailbox that holds one question. */
export async function composingApp(provider: MailProvider) {
  const { service, mailbox, source, context, clock: mailClock } = await connect(provider)
  mailbox.add(QUESTION)
  const db = openStore({ file: ':memory:' })
  const accounts = new AccountRepo(db)
  const account = accounts.connect({ email: mailbox.address, provider })
  const own = { ...context, accountId: account.id }
  const inbox = await source.browsePage({ pageSize: 10 }, own)
  new MailMirror(db).upsertMessages(inbox.messages)
  const [{ threadId }] = db.prepare<[], { threadId: string }>('SELECT thread_id AS threadId FROM message').all()

  const clock = new FakeClock()
  const compose = new ComposeRepo(db)
  new SettingsRepo(db).setSignature(account.id, 'Ana Lindqvist')
  const outside: { source: MailSource | null; isOnline: boolean } = { source, isOnline: true }
  const sender = new ComposeSender({
    db,
    clock,
    journal: new Journal(db),
    source: () => outside.source,
    isOnline: () => outside.isOnline,
  })

  return {
    service,
    mailbox,
    source,
    db,
    accounts,
    clock,
    compose,
    sender,
    /** What the sender finds outside the store. */
    outside,
    /** Time in which the mailbox does its own work. */
    aMinuteThere: () => new Promise<void>((resume) => mailClock.after(60_000, resume)),

    /** A draft that answers or forwards the question, ready to be sent. */
    write(mode: ComposeModeView = 'reply'): ComposeDraft {
      const draft = compose.create(
        composeDraftInput(db, { mode, threadId }, { id: account.id, ownAddresses: context.myAddresses }),
      )
      const to = [{ name: 'Cem', address: 'cem@elsewhere.example' }]
      return compose.save(draft.id, draft.revision, { to, bodyText: 'Ten, as agreed.' })
    },

    pressSend({ id }: ComposeDraft): ComposeDraft {
      return sender.queueComposeSend(id, compose.mustById(id).revision)
    },

    /** The mail under Sent, as any mail program sees it. */
    async sentMail() {
      const locationId = provider === 'google' ? 'SENT' : 'sentitems'
      const { messages } = await source.browsePage({ pageSize: 10, locationId }, own)
      return messages
        .filter(({ isFromMe }) => isFromMe) // Gmail shows what was answered along with it
        .map(({ attachments = [], ...mail }) => ({
          ...mail,
          files: attachments.filter(({ isInline }) => !isInline).map(({ filename }) => filename),
        }))
    },
  }
}

async function connect(provider: MailProvider) {
  if (provider === 'google') {
    const { gmail, ...connected } = await connectGmail()
    return { service: gmail, ...connected }
  }
  const { graph, ...connected } = await connectOutlook()
  return { service: graph, ...connected }
}

/*
 * Makes rows for a conversation list of the length asked for. Id and time come from the last
 * message of a generated thread. The first rows are then overlaid with the cases in `HARD`, and
 * the rest get their marks from remainders of their index, so a given place in the list shows the
 * same marks each time.
 */
import { madeUpThreads } from '@tolvane/testkit/mail/made-up-mail.ts'
import { conversation } from '@tolvane/testkit/page/conversation.ts'
import type { ConversationView } from '#shared/views/mailbox.ts'

/** What is hard to draw. It goes to the beginning of the list. */
const HARD: readonly Partial<ConversationView>[] = [
  {
    senderName: 'Bartholomew Featherstonehaugh-Cholmondeley',
    subject: 'Re: Fwd: Lieferung verschoben, bitte um kurze Bestätigung bis Donnerstag, danke und schöne Grüße an alle',
    messageCount: 14,
    unread: true,
    hasAttachments: true,
    status: 'awaiting_me',
    branch: 'Kelby North and Harbour',
    vendor: 'Pellmont Industrial Refrigeration',
    draftState: 'send_unknown',
  },
  {
    senderName: null,
    senderAddress: 'noreply@notifications.accounts.pellmont-refrigeration.example',
    subject: null,
    preview: null,
    unread: true,
  },
  {
    senderName: 'ليلى حداد',
    subject: 'موعد تسليم الطلبية رقم 2044',
    preview: 'مرحباً، هل يمكنكم تأكيد عنوان التسليم قبل يوم الخميس؟ شكراً جزيلاً لكم',
    unread: true,
    messageCount: 3,
  },
  {
    senderName: 'みなと印刷 佐藤',
    subject: '打ち合わせのお願い',
    preview: 'いつもお世話になっております。',
    hasAttachments: true,
  },
  { senderName: null, senderAddress: null, subject: null, preview: 'Running late, start without me 🚲' },
  { senderName: 'Pellmont Billing', subject: 'Invoice 2044', preview: '=========== ----------', vendor: 'Pellmont' },
]

/**
 * Repeats every eight rows, five of them active.
 */
const STATUSES = ['active', 'active', 'awaiting_me', 'active', 'waiting', 'active', 'active', 'completed'] as const

/** As many as asked for, the newest from now, with a bit of all that a row can show. */
export function madeUpConversations(count: number): ConversationView[] {
  // `take` ends the sequence before it is spread into an array below.
  const threads = madeUpThreads({ newest: new Date() }).take(count)
  return [...threads].map((thread, index) => {
    const { threadId, receivedAt, from, subject, preview } = thread.at(-1) ?? thread[0]
    const hard = HARD[index]
    // Six entries cover the indexes 0 to 5, and a shorter list gets only the first of them.
    // Sender, subject and preview of the generated thread are not used here: what an entry leaves
    // out is left to `conversation`.
    if (hard) return conversation({ threadId, receivedAt, ...hard })
    // Index 6 is the first to get here: unread as 6 % 3 is 0, active, in the branch Kelby as 6 % 5
    // is 1, without a vendor, and with a draft being edited as 6 % 11 is 6. From index 30 on, rows
    // are read.
    return conversation({
      threadId,
      receivedAt,
      senderName: from?.name,
      senderAddress: from?.address,
      subject,
      preview,
      messageCount: thread.length,
      unread: index < 30 && index % 3 !== 2,
      hasAttachments: thread.some(({ hasAttachments }) => hasAttachments),
      status: STATUSES[index % STATUSES.length],
      branch: index % 5 === 1 ? 'Kelby' : null,
      vendor: index % 7 === 3 ? 'Pellmont' : null,
      draftState: index % 11 === 6 ? 'editing' : null,
    })
  })
}

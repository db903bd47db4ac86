/*
 * Turns the state of the sent-mail backfill into the text that describes it. The phase picks the
 * sentence, and while the backfill runs canBatch decides between counting batches and counting
 * messages. Optional counts that are absent read as 0, so a state with little more than a phase
 * still gives a whole sentence.
 */
import type { BackfillState } from '#shared/views/memory.ts'

/** How the reading of the sent mail stands, or what it would do. */
export function backfillDetail(history: BackfillState | undefined): string {
  if (!history) return 'Checking what sent mail is available…'
  switch (history.phase) {
    case 'failed':
      // An empty error text falls back to the general sentence too, which ?? would not do.
      return history.error || 'The backfill failed.'
    case 'done':
      return doneDetail(history)
    case 'paused':
      return pausedDetail(history)
    case 'submitted':
    case 'processing':
    case 'ingesting':
      return history.canBatch ? batchDetail(history) : walkDetail(history)
    case 'idle':
      return offer(history)
  }
}

function doneDetail({ messagesRead = 0, entriesFound = 0, costCents }: BackfillState): string {
  // Leaves out the cost for null and undefined but keeps a real 0, which reads 0.0¢; 12.34 becomes
  // 12.3¢.
  const cost = typeof costCents === 'number' ? ` · ${costCents.toFixed(1)}¢` : ''
  return `Read ${messagesRead} sent messages and proposed ${entriesFound} memory ${entries(entriesFound)}. Nothing is used until you confirm it in Memory${cost}.`
}

function pausedDetail({ cursor = 0, total = 0, entriesFound = 0, error }: BackfillState): string {
  // A pause without any error counts as spent usage. Other errors are not quoted: an expired
  // sign-in reads as a failed call to the provider.
  const isSpent = error === undefined || error.includes('no usage left') // so every route puts it
  const reason = isSpent ? 'the subscription has no usage left right now' : 'the last call to the AI provider failed'
  return `Paused at ${cursor} of ${total} messages: ${reason}. The ${entriesFound} ${entries(entriesFound)} found so far are already in Memory, and resuming re-reads nothing.`
}

function batchDetail({ succeeded = 0, errored = 0, requests = 0 }: BackfillState): string {
  // A batch that errored is finished as well: 3 succeeded and 1 errored out of 9 requests read "4
  // of 9".
  return `Running: ${succeeded + errored} of ${requests} batches complete. This runs on Anthropic's batch queue at half price and usually finishes within the hour — you can close the app and it will pick up where it left off.`
}

function walkDetail({ cursor = 0, total = 0, entriesFound = 0 }: BackfillState): string {
  const found = entriesFound > 0 ? `, ${entriesFound} ${entries(entriesFound)} so far` : ''
  return `Reading ${cursor} of ${total} sent messages${found}. On a subscription this walks the mail rather than batching it — about half an hour, at no marginal cost. You can close the app; it resumes from where it stopped.`
}

function offer({ availableMessages, oldestSentAt, canBatch }: BackfillState): string {
  if (availableMessages === 0) {
    return 'No sent mail has synced yet. Make sure your Sent folder is watched in Connections.'
  }
  // Takes the date as it stands in the text, without converting the time zone:
  // 2024-02-11T08:00:00Z gives 2024-02-11.
  const since = oldestSentAt ? ` back to ${oldestSentAt.slice(0, 10)}` : ''
  const pace = canBatch
    ? 'Runs on the batch queue at half price, usually inside the hour.'
    : 'On a subscription it walks the mail a chunk at a time — about half an hour, no marginal cost.'
  return `Reads ${availableMessages.toLocaleString()} sent messages${since} to learn how you write, who owns what, and what you have already decided. ${pace} Everything it finds waits for your confirmation in Memory before any agent uses it.`
}

/**
 * 0 takes the plural, as in "0 entries".
 */
function entries(count: number): string {
  return count === 1 ? 'entry' : 'entries'
}

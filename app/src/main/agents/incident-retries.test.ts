/*
 * Retries recorded failures through the whole application, on a route whose answers the test lines
 * up and whose requests it counts. An incident is either written by hand or left behind by a pass
 * that failed. The retry narrows it to what is still outstanding, checks the route where the
 * category puts the fault there, and makes at most one pass. The number of requests therefore
 * shows whether a check, a pass, both or neither took place.
 */
import { LimitExhaustedError, ProviderError } from '@tolvane/providers/provider-errors.ts'
import { expect, test } from 'vitest'
import { agentsApp } from './testing/agents-app.ts'

const SIGNED_OUT = new ProviderError('anthropic-api', 'Signed out.', { transient: false })

/** Three mails that the Reviewer could not judge because of the route, or because of themselves. */
async function failedReview(category = 'provider_exit', provider = 'anthropic-api') {
  const app = agentsApp()
  app.receive('a', 'b', 'c')
  // `gone` was not received, so it drops out and two of the three targets are outstanding. `c` is
  // queued but is no target, so a retry has to leave it alone.
  const targetIds = ['b', 'a', 'gone']
  const failure = { agent: 'reviewer', category, trigger: 'sync', provider, targetIds, attempted: 3, untouched: 0 }
  const { id } = app.services.agentFailures.record(failure)
  return { ...app, id, retry: () => app.tolvane.retryFailedItems(id) }
}

test('a retry does what is left of the failed items, without a check where the route was not at fault', async () => {
  const { tolvane, route, services, retry } = await failedReview('item_error')
  expect(await retry()).toEqual({ completed: 2, failed: 0, untouched: 0 })
  // `item_error` asks for no check, so this one request is the pass, with both mails in it.
  expect(route.requests).toHaveLength(1)
  expect(services.mail.unclassifiedThreads(-1).map(({ id }) => id)).toEqual(['c'])
  expect(await retry()).toMatchObject({ error: 'This failure is no longer pending.' })
  // An id may have 64 characters at most, so 65 is just over the limit.
  for (const id of ['', 'x'.repeat(65), 4711, null]) {
    await expect(tolvane.retryFailedItems(id as string)).rejects.toThrow('Unknown agent failure incident.')
    await expect(tolvane.dismissAgentFailure(id as string)).rejects.toThrow('Unknown agent failure incident.')
  }
})

test('what needs no retry costs no call', async () => {
  // `quota` would call for a check, but the provider is compared before that, so the retry ends
  // without a request.
  const other = await failedReview('quota', 'claude-cli')
  const moved = 'This agent now uses a different provider. Review its route in Connections before retrying.'
  expect(await other.retry()).toEqual({ completed: 0, failed: 0, untouched: 2, error: moved })
  await other.tolvane.dismissAgentFailure(other.id)
  expect(await other.retry()).toMatchObject({ error: 'This failure is no longer pending.' })
  expect(other.route.requests).toEqual([])

  const done = await failedReview()
  for (const id of ['a', 'b'])
    done.services.triage.classify({ threadId: id, category: 'fyi', urgencyScore: 1, confidence: 1 })
  const nothing = 'Those items are already finished or no longer eligible. Nothing was retried.'
  // Both targets were classified in the meantime. With nothing outstanding the first retry closes
  // the incident itself, which is why the second no longer finds it pending.
  expect(await done.retry()).toEqual({ completed: 0, failed: 0, untouched: 0, error: nothing })
  expect(await done.retry()).toMatchObject({ error: 'This failure is no longer pending.' })
  expect(done.route.requests).toEqual([])
})

test('two presses make one check and one pass', async () => {
  const { route, retry, tolvane } = await failedReview()
  const check = Promise.withResolvers<void>()
  // The first request is the check. It stays open until the promise resolves, which holds the
  // first retry between its lock and its pass.
  route.next(check.promise)
  const first = retry()
  const busy = {
    completed: 0,
    failed: 0,
    untouched: 2,
    error: 'The Reviewer is already running. Retry when it finishes.',
  }
  // No pass is running yet, so it is the lock on retries that turns this press away.
  expect(await retry()).toEqual(busy)
  check.resolve()
  expect(await first).toEqual({ completed: 2, failed: 0, untouched: 0 })
  // One for the check and one for the pass. The refused press added none.
  expect(route.requests).toHaveLength(2)
  expect((await tolvane.agentFailureHistory())[0]?.resolvedAt).not.toBeNull()
})

test('a pass that begins during the check does the work, and the retry steps back', async () => {
  const { route, retry, tolvane } = await failedReview()
  const check = Promise.withResolvers<void>()
  const answer = Promise.withResolvers<void>()
  // Answers go out in the order of the requests, so the retry has to ask before the pass does.
  // Holding back the second answer keeps the pass running when the check ends.
  route.next(check.promise, answer.promise)
  const first = retry()
  const pass = tolvane.runReviewer()
  check.resolve()
  // The retry looks at the runner again after its check, finds the pass and gives up its own.
  expect(await first).toMatchObject({ completed: 0, untouched: 2, error: expect.stringContaining('already running') })
  answer.resolve()
  // The pass took the whole queue, so `c` is among the three.
  expect(await pass).toMatchObject({ reviewed: 3 })
})

test('a reply that somebody asked for is written by the retry, whatever the queue holds', async () => {
  const { tolvane, route, receive } = agentsApp()
  receive('mail')
  route.next(SIGNED_OUT)
  expect(await tolvane.draftReply('mail')).toMatchObject({ drafted: 0, failed: 1, error: expect.any(String) })
  const [incident] = await tolvane.agentFailureHistory()
  expect(incident).toMatchObject({ agent: 'drafter', mode: 'explicit', forceDraft: true, targetIds: ['mail'] })
  expect(await tolvane.runDrafter()).toMatchObject({ scanned: 0 }) // it is no work of the queue's
  // With an empty body the item counts as completed though no draft is made. The incident stays
  // open, so the same id can be retried below.
  route.know('mail', { body: '' })
  expect(await tolvane.retryFailedItems(incident?.id ?? '')).toMatchObject({
    completed: 1,
    note: 'The Drafter read the thread but wrote nothing. Dismiss this if you no longer need a reply.',
  })
  route.know('mail', { body: 'Here it is.' })
  expect(await tolvane.retryFailedItems(incident?.id ?? '')).toEqual({
    completed: 1,
    failed: 0,
    untouched: 0,
    note: 'If this draft came from Vesk, it was written again without your instructions. Ask Vesk again to include them.',
  })
  expect((await tolvane.agentFailureHistory())[0]?.resolvedAt).not.toBeNull()
})

test('a spent quota is no failure of an item, and yet it is said', async () => {
  const spent = new LimitExhaustedError('anthropic-api', 'limit')
  const error = 'Provider usage is exhausted. Work already finished was kept; remaining items were not attempted.'
  const { tolvane, route, receive } = agentsApp()
  receive('mail')
  route.next(spent)
  expect(await tolvane.draftReply('mail')).toMatchObject({ drafted: 0, failed: 0, error })
  const [incident] = await tolvane.agentFailureHistory()
  route.next(null, spent) // the check is answered, and then it is spent again
  // With 0 reviewed and 0 failed, the retry takes the message of the first recorded failure if the
  // outcome has no error of its own.
  expect(await tolvane.retryFailedItems(incident?.id ?? '')).toMatchObject({ completed: 0, failed: 0, error })
})

/*
 * Drives the Jev connection through the application's own calls, against a fake Jev service and a
 * scripted route in the place of Codex. The cases follow the key from saving to removal, the
 * stages that it unlocks, and how passes, checks and retries divide the work between the service
 * and Codex. Order matters throughout: a stage can be turned on only once a key is saved, and the
 * Reviewer turns to the service only while its stage is on.
 */
import { ProviderError } from '@tolvane/providers/provider-errors.ts'
import { FakeJev } from '@tolvane/testkit/models/fake-jev.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { agentsApp } from './testing/agents-app.ts'

const KEY = 'jev-key-1'

/** The application with the Jev service within reach, and Codex as `route`. */
async function appWithJev() {
  // The address is known once the fake has started, so it is stubbed after this and before the
  // application is built.
  const jev = await FakeJev.start()
  jev.key = KEY
  vi.stubEnv('TOLVANE_JEV_URL', jev.address)
  // Returning the promise of `stop` makes the test runner wait until the fake is down.
  onTestFinished(() => {
    vi.unstubAllEnvs()
    return jev.stop()
  })
  return { jev, ...agentsApp({ fetch: globalThis.fetch }) }
}

/** How the service answers about bulk mail. */
const BULK = { category: 'untracked', urgency: '0', safety: 0, deadline: 0 }

const NOTHING = {
  hasAddress: true,
  configured: false,
  verified: false,
  review: false,
  sort: false,
  storageError: false,
}

test('the key is kept sealed, and no window ever gets it', async () => {
  const { jev, tolvane, services, restart } = await appWithJev()
  expect(await tolvane.jevStatus()).toMatchObject(NOTHING)
  await expect(tolvane.setJevStage('review', true)).rejects.toThrow('Save a Jev key before enabling classification.')

  // The blanks and the line break are trimmed before the key is stored. The check below proves it,
  // since the fake refuses a key other than its own.
  const saved = await tolvane.saveJevKey(`  ${KEY}\n`)
  expect(saved).toMatchObject({ ...NOTHING, configured: true })
  expect(await tolvane.checkJev()).toEqual({
    ok: true,
    message: 'Jev completed a synthetic decision. No email was sent.',
  })
  const enabled = await tolvane.setJevStage('review', true)
  // The one request is the check. Neither saving the key nor turning on a stage sends anything.
  expect(enabled).toMatchObject({ verified: true, review: true, sort: false, counters: { requests: 1, failures: 0 } })
  const settings = services.db.prepare('SELECT * FROM setting').all()
  expect(JSON.stringify([saved, enabled, settings])).not.toContain(KEY)

  const later = (await restart()).tolvane
  // The key and the stage outlast the restart, but `verified` starts again at false until a
  // request succeeds.
  expect(await later.jevStatus()).toMatchObject({ configured: true, verified: false, review: true })
  jev.key = 'another'
  expect((await later.checkJev()).ok).toBe(false)
  expect(await later.jevStatus()).toMatchObject({ verified: false, suspended: true, problem: 'authentication' })
  // Removing the key also turns the stages off and resets the client, which clears the suspension.
  expect(await later.removeJevKey()).toMatchObject({ ...NOTHING, suspended: false })
})

test('an installation that doesn’t know where the service is says so', async () => {
  vi.stubEnv('TOLVANE_JEV_URL', undefined)
  onTestFinished(() => void vi.unstubAllEnvs())
  const { tolvane } = agentsApp()
  expect(await tolvane.jevStatus()).toMatchObject({ ...NOTHING, hasAddress: false })
})

test('what is no key and no stage changes nothing', async () => {
  const { tolvane } = await appWithJev()
  const long = 'x'.repeat(4096)
  // Length is tested on both sides of the trim. `1234567 ` has 8 characters but keeps 7, one too
  // few, while a blank before 4096 characters makes 4097, too many although the trimmed key would
  // fit.
  for (const key of ['1234567 ', 'with a blank', `${long}x`, ` ${long}`, '', 12345678, null, {}]) {
    await expect(tolvane.saveJevKey(key as string)).rejects.toThrow('Enter a valid Jev API key.')
  }
  expect(await tolvane.jevStatus()).toMatchObject(NOTHING)

  // Exactly 4096 characters are accepted. With a key in place, the refusals below can't come from
  // a missing one.
  await tolvane.saveJevKey(long)
  // `brief` is a stage that Jev doesn't assist. The others would slip through a looser test: a
  // string for a boolean, an array that reads as `review` once it is turned into text, and a name
  // that plain objects inherit.
  for (const [stage, enabled] of [
    ['brief', true],
    ['review', 'true'],
    [['review'], true],
    ['toString', false],
  ]) {
    const change = tolvane.setJevStage(stage as 'review', enabled as boolean)
    await expect(change).rejects.toThrow('Invalid Jev stage setting.')
  }
  expect(await tolvane.jevStatus()).toMatchObject({ ...NOTHING, configured: true })
})

test('changes apply in the order in which they were asked for, whatever becomes of one', async () => {
  const { tolvane, desktop } = await appWithJev()
  // Nothing is awaited between these calls. The first finds no key and is refused, and the same
  // request succeeds after the save because each change waits for the one before it.
  const changes = [
    tolvane.setJevStage('sort', true),
    tolvane.saveJevKey(KEY),
    tolvane.setJevStage('sort', true),
    tolvane.setJevStage('review', true),
    tolvane.setJevStage('sort', false),
  ]
  const [refused, ...done] = await Promise.allSettled(changes)
  expect(refused.status).toBe('rejected')
  // Each pair is review, then sort, as they stood at the end of that change's own turn, not after
  // all of them.
  expect(done.map((change) => change.status === 'fulfilled' && [change.value.review, change.value.sort])).toEqual([
    [false, false],
    [false, true],
    [true, true],
    [true, false],
  ])

  desktop.secrets.missing = 'The keyring is locked.'
  // The anchors make sure that nothing of the keyring's own message is passed on.
  await expect(tolvane.saveJevKey('another-key')).rejects.toThrow(
    /^Could not save the Jev key in OS-protected storage\.$/,
  )
  expect((await tolvane.checkJev()).ok).toBe(true) // with the key from before
})

test('with a healthy service mail is judged while Codex is down', async () => {
  const { jev, tolvane, route, receive, services } = await appWithJev()
  await tolvane.saveJevKey(KEY)
  await tolvane.setJevStage('review', true)
  route.report = { available: false, reason: 'Nobody is signed in.' }
  const line = async () => (await tolvane.providerRoutes())[0]
  // A key that is saved but unproven doesn't make this line available. The pass below may run all
  // the same, because `available` in the connection asks for a key without suspension or retry
  // time, not for a verified one.
  expect(await line()).toMatchObject({
    target: 'jev-hybrid',
    model: 'Jev + Codex',
    available: false,
    detail: 'Jev: configured, needs verification · Codex fallback: unavailable',
  })

  receive('Newsletter')
  jev.know('Newsletter', BULK)
  expect(await tolvane.runReviewer()).toMatchObject({ reviewed: 1, failed: 0 })
  // The service settled the mail alone, so Codex being down did not matter.
  expect(route.requests).toEqual([])
  expect(await line()).toMatchObject({ available: true, reason: 'Jev: verified · Codex fallback: unavailable' })
  expect(await tolvane.jevStatus()).toMatchObject({ reviewer: { fast: 1, cliCalls: 0 }, sorter: { fast: 0 } })

  // One failed answer is enough to make the service count as unhealthy. Availability then rests on
  // Codex, whose reason ends the next pass, and the mail stays unclassified for a later one.
  jev.next({ status: 503 })
  await tolvane.checkJev()
  expect(await line()).toMatchObject({
    available: false,
    detail: 'Jev: configured, needs verification, unavailable · Codex fallback: unavailable',
  })
  receive('Rates')
  expect(await tolvane.runReviewer()).toMatchObject({ reviewed: 0, error: 'Nobody is signed in.' })
  expect(services.mail.unclassifiedCount()).toBe(1)
})

test('what failed with Codex is done again by the service alone', async () => {
  const { jev, tolvane, route, receive } = await appWithJev()
  await tolvane.saveJevKey(KEY)
  await tolvane.setJevStage('review', true)
  receive('Newsletter')
  // At a safety of 0.5 the decision goes on to Codex, which is signed out. At 0, as in the retry
  // below, the service decides by itself.
  jev.know('Newsletter', { ...BULK, safety: 0.5 })
  route.next(new ProviderError('codex-cli', 'Signed out.', { transient: false }))
  expect(await tolvane.runReviewer()).toMatchObject({ reviewed: 0, failed: 1 })

  route.report = { available: false, reason: 'Nobody is signed in.' }
  jev.know('Newsletter', BULK)
  const [incident] = await tolvane.agentFailureHistory()
  expect(await tolvane.retryFailedItems(incident.id)).toMatchObject({ completed: 1, failed: 0 })
})

test('a check proves what a retry of the latest failure would use', async () => {
  const { tolvane, route, receive, services } = await appWithJev()
  const ok = 'The Anthropic API completed a four-item synthetic batch.'
  expect(await tolvane.checkAiProvider()).toEqual({ ok: true, message: ok })

  await tolvane.saveJevKey(KEY)
  await tolvane.setJevStage('review', true)
  // The review stage now relies on both, so both are checked and their messages joined.
  expect(await tolvane.checkAiProvider()).toEqual({
    ok: true,
    message: `Jev completed a synthetic decision. No email was sent. Codex: ${ok}`,
  })
  expect(await tolvane.checkAiProvider('brief')).toMatchObject({
    ok: true,
    message: expect.not.stringContaining('Jev'),
  })

  receive('Rates')
  await tolvane.runReviewer()
  // Makes the Tasker's failure the latest one. Jev doesn't assist its stage, so the check without
  // a stage leaves Jev out again, even though review is still on.
  route.next(new ProviderError('codex-cli', 'Signed out.', { transient: false }))
  await services.runner.run(
    'tasker',
    services.mail.unroutedThreads().map(({ id }) => id),
    { trigger: 'you' },
  )
  expect(await tolvane.checkAiProvider()).toEqual({ ok: true, message: ok })
})

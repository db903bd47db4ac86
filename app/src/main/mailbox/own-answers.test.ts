/*
 * The tests run whole sync passes against a loopback mail service and check what `isWhole` and
 * `lacksOwnMail` say before, during and after them. `syncedMailbox` joins a connected mailbox to a
 * sync on a fake clock, `service.fault` decides what becomes of each request, and each `runOnce`
 * is one pass. Some faults also move the clock, so that the requests themselves take time.
 */
import type { MailProvider } from '@tolvane/core/mail-source.ts'
import { AccountRepo } from '@tolvane/core/repos/mailbox/accounts.ts'
import { FakeClock } from '@tolvane/testkit/fake-clock.ts'
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { expect, test } from 'vitest'
import { connectedMailbox, launch } from './testing/connected-mailbox.ts'

const MINUTE_MS = 60_000

async function syncedMailbox(provider: MailProvider) {
  const connected = await connectedMailbox(provider)
  const clock = new FakeClock()
  const { sync } = launch({ ...connected, clock })
  return {
    ...connected,
    clock,
    sync,
    minutesPass: (count: number) => clock.set(new Date(clock.now().getTime() + count * MINUTE_MS)),
  }
}

test.each<MailProvider>(['microsoft', 'google'])(
  'the agents judge by a %s mirror only if a pass has just read the user’s answers',
  async (provider) => {
    const { service, sync, minutesPass } = await syncedMailbox(provider)
    const judging: boolean[] = []
    // Null lets the request through, so this only samples `isWhole` in the middle of the pass,
    // where it must not be true yet.
    service.fault = () => {
      judging.push(sync.isWhole)
      return null
    }
    expect(sync.isWhole).toBe(false)
    await sync.runOnce()
    expect([sync.isWhole, judging.includes(true)]).toEqual([true, false])

    minutesPass(10 * 60) // it sleeps
    // Ten hours are far beyond the 4 minutes of `CURRENT_MS`, so the answers are out of date
    // although no pass has failed.
    expect([sync.isWhole, sync.lacksOwnMail]).toEqual([false, true])
    service.fault = () => 'no answer'
    // Twenty is more than `MOST_BROKEN_PASSES` (15). When nothing at all is answered, `passFailed`
    // puts the count back to 0 each time, so the sync never gives up on the answers.
    for (let pass = 0; pass < 20; pass++) await sync.runOnce()
    // The line may be back before the next pass, with the answers of a day. But whoever asks need not wait for that.
    expect([sync.isWhole, sync.lacksOwnMail]).toEqual([false, false])
    service.fault = () => null
    while (!(await sync.runOnce())); // a connection that has just been cut may fail one more
    expect(sync.isWhole).toBe(true)
  },
)

test.each<[Fault, string, string, number]>([
  [{ status: 403, code: 'ErrorAccessDenied' }, 'messages', 'sentitems', 2],
  [{ status: 503 }, 'messages', 'sentitems', 15],
  [{ status: 503 }, 'messages/delta', 'sentitems', 2], // its mail comes without the feed
  [{ status: 503 }, 'messages', 'archive', 2],
  ['no answer', 'messages', 'archive', 15], // the others are answered, so there is a line
])('what is refused for good (%o, %s of %s) is waited for through %d passes', async (fault, part, folder, passes) => {
  const { service, sync, db, accountId } = await syncedMailbox('microsoft')
  const refused = new AccountRepo(db).folders(accountId).find(({ well_known }) => well_known === folder)
  const id = encodeURIComponent(refused?.id ?? '')
  // 'messages' is also the beginning of 'messages/delta', so such a row blocks both the listing
  // and the feed, while the delta row blocks the feed alone.
  service.fault = ({ path }) => (path.includes(`${id}/${part}`) ? fault : null)
  // With 15, passes 1 to 14 must leave the mirror not whole, and the fifteenth, after the loop,
  // gives up. Giving up too early fails in here, too late fails below.
  for (let pass = 1; pass < passes; pass++) {
    await sync.runOnce()
    expect([sync.isWhole, sync.lacksOwnMail]).toEqual([false, folder === 'sentitems'])
  }
  await sync.runOnce()
  expect([sync.isWhole, sync.lacksOwnMail]).toEqual([true, false])
})

test('while the archive of many years comes in, new mail and the user’s answers come every few minutes', async () => {
  const { service, sync, mailbox, minutesPass, mirroredMail, allMail } = await syncedMailbox('microsoft')
  for (let n = 0; n < 600; n++) mailbox.add({ folder: 'archive' })
  mailbox.add({ id: 'question' })
  service.fault = () => {
    minutesPass(0.3)
    return null
  }
  expect(await sync.runOnce()).not.toBeNull()
  expect(mirroredMail()).toContainEqual(expect.objectContaining({ id: 'question' }))
  expect(mirroredMail().length).toBeLessThan(600)
  // The archive is still incomplete here. `passEnded` counts the answers as current even if mail
  // is left over, as long as they are not being listed themselves.
  expect(sync.isWhole).toBe(true)

  mailbox.add({ id: 'answer', folder: 'sentitems', from: mailbox.address })
  mailbox.add({ id: 'alarm' })
  await sync.runOnce()
  for (const id of ['answer', 'alarm']) expect(mirroredMail()).toContainEqual(expect.objectContaining({ id }))
  expect(mirroredMail().length).toBeLessThan(600)
  for (let pass = 0; pass < 5; pass++) await sync.runOnce()
  expect(mirroredMail()).toEqual(allMail())
})

test('however long it takes to read what was filed elsewhere, it is read once', async () => {
  const { service, sync, mailbox, minutesPass, mirroredMail, allMail } = await syncedMailbox('microsoft')
  const { id: projects } = mailbox.addFolder('Projects')
  const ids = Array.from({ length: 120 }, () => mailbox.add({}))
  await sync.runOnce()
  for (const id of ids) mailbox.move(id, projects)
  service.fault = () => {
    minutesPass(1)
    return null
  }
  await sync.runOnce()
  expect(mirroredMail()).toEqual(allMail())
  const before = service.requests.length
  await sync.runOnce()
  // Reading the 120 moved messages again one by one would take far more than 20 requests.
  expect(service.requests.length - before).toBeLessThan(20)
})

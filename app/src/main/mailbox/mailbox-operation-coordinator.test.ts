import { isDeepStrictEqual } from 'node:util'
import { Journal } from '@tolvane/core/journal.ts'
import type { LocalConversationAction, MailProvider } from '@tolvane/core/mail-source.ts'
import { MailMirror } from '@tolvane/core/repos/mail/mail-mirror.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { fakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'
import { afterEach, describe, expect, test, vi } from 'vitest'
import { MailboxOperationCoordinator } from './mailbox-operation-coordinator.ts'
import { connectedMailbox, crashingAfter, launch } from './testing/connected-mailbox.ts'

const MARK_READ: LocalConversationAction = { kind: 'set-read', read: true }

afterEach(() => vi.useRealTimers())

describe.each<MailProvider>(['microsoft', 'google'])('%s', (provider) => {
  /** With one conversation of two messages in the Inbox, which the mirror has. */
  async function syncedMailbox() {
    const connected = await connectedMailbox(provider)
    const { mailbox, db, accountId } = connected
    for (const id of ['question', 'reminder']) mailbox.add({ id, conversationId: 'order', subject: 'Offer' })
    await launch(connected).sync.runOnce()
    const repo = new MailboxRepo(db)
    const [conversation] = repo.browse(accountId)
    const inbox = repo.locationByRole(accountId, 'inbox')
    return {
      ...connected,
      repo,
      threadId: conversation?.threadId ?? '',
      archive: { kind: 'archive', sourceLocationId: inbox?.id ?? '' } as const,
      /** The requests that changed something at the provider. */
      writes: () => connected.service.requests.filter(({ method }) => method !== 'GET'),
      /** What the Activity log says of the last change, and whether that touched the mailbox. */
      logged() {
        const [{ summary = '', has_side_effect = 0 } = {}] = new Journal(db).recent(1)
        return [summary, has_side_effect === 1]
      },
    }
  }

  type SyncedMailbox = Awaited<ReturnType<typeof syncedMailbox>>

  function change({ accountId, threadId, ...connected }: SyncedMailbox, action: LocalConversationAction) {
    const target = { kind: 'conversations', conversationIds: [threadId, threadId] } as const
    return launch(connected).coordinator.apply(accountId, target, action)
  }

  test('an archived conversation comes back with undo, once', async () => {
    const connected = await syncedMailbox()
    const { coordinator } = launch(connected)
    const before = connected.allMail()

    const result = await change(connected, connected.archive)
    expect(result).toMatchObject({ requested: 1, succeeded: 1, failed: [] })
    expect(connected.allMail()).not.toEqual(before)
    expect(connected.mirroredMail()).toEqual(connected.allMail())
    expect(connected.logged()).toEqual(['Archived "Offer" in the mailbox', true])

    const [operationId = ''] = result.operationIds
    await coordinator.undo(operationId)
    expect(connected.allMail()).toEqual(before)
    expect(connected.mirroredMail()).toEqual(before)
    await expect(coordinator.undo(operationId)).rejects.toThrow('That mailbox operation is not available to undo.')
  })

  test.each([
    ['and the mirror has', (connected: SyncedMailbox) => launch(connected).sync.runOnce()],
    ['but the mirror lacks', async () => {}],
  ])('unread mail that came after what was shown, %s, stays as it is', async (_, bringIn) => {
    const connected = await syncedMailbox()
    const { mailbox, accountId, threadId, repo } = connected
    const { receivedAt = '' } = repo.browse(accountId)[0] ?? {}
    mailbox.add({ id: 'unseen', conversationId: 'order', receivedAt: '2026-04-01T09:00:00Z' })
    mailbox.add({ id: 'read', conversationId: 'order', receivedAt: '2026-04-02T09:00:00Z', isRead: true })
    await bringIn(connected)
    const before = connected.allMail()

    const { coordinator, sync } = launch(connected)
    const newestShown = { [threadId]: receivedAt }
    const target = { kind: 'conversations', conversationIds: [threadId], newestShown } as const
    const { operationIds } = await coordinator.apply(accountId, target, connected.archive)
    expect(mailbox.in('inbox')).toMatchObject([{ id: 'unseen' }])

    mailbox.add({ id: 'newest', conversationId: 'order' })
    await coordinator.undo(operationIds[0] ?? '')
    expect(connected.allMail().filter(({ id }) => id !== 'newest')).toEqual(before)
    await sync.runOnce()
    expect(connected.mirroredMail()).toEqual(connected.allMail())
  })

  test('of all that matches, unread mail that came after the list was read stays as it is', async () => {
    const connected = await syncedMailbox()
    const { mailbox, accountId } = connected
    vi.useFakeTimers({ toFake: ['Date'] })
    const listedAt = new Date().toISOString()
    vi.setSystemTime(Date.now() + 1000)
    mailbox.add({ id: 'unseen', conversationId: 'order', receivedAt: '2026-04-01T09:00:00Z' })
    await launch(connected).sync.runOnce()
    const target = { kind: 'query', query: {}, confirmedCount: 1, listedAt } as const
    expect(await launch(connected).coordinator.apply(accountId, target, MARK_READ)).toMatchObject({ succeeded: 1 })
    expect(connected.allMail().filter(({ isRead }) => !isRead)).toMatchObject([{ id: 'unseen' }])
    expect(connected.mirroredMail()).toEqual(connected.allMail())
  })

  test('what is already so is no change that could be undone', async () => {
    const connected = await syncedMailbox()
    expect((await change(connected, MARK_READ)).operationIds).toHaveLength(1)
    expect(await change(connected, MARK_READ)).toMatchObject({ succeeded: 1, failed: [], operationIds: [] })
    expect(connected.logged()).toEqual(['Changed nothing on "Offer" in the mailbox', false])
    connected.repo.setLocalMarkedUnread(connected.threadId, true)
    expect((await change(connected, MARK_READ)).operationIds).toHaveLength(1)
  })

  test('a change and its undo show at once, though the provider’s lists are behind', async () => {
    const connected = await syncedMailbox()
    const before = connected.allMail()
    connected.mailbox.fallBehind()
    const { operationIds } = await change(connected, connected.archive)
    expect(connected.allMail()).not.toEqual(before)
    expect(connected.mirroredMail()).toEqual(connected.allMail())
    await launch(connected).coordinator.undo(operationIds[0] ?? '')
    expect(connected.allMail()).toEqual(before)
    expect(connected.mirroredMail()).toEqual(before)
  })

  test('what the sync has read holds, though a change was made while the provider’s lists were behind it', async () => {
    const connected = await syncedMailbox()
    const { mailbox, archive } = connected
    const { sync } = launch(connected)
    mailbox.move('reminder', mailbox.addFolder('Projects').id)
    await sync.runOnce()
    mailbox.fallBehind()
    mailbox.markRead('reminder')
    await sync.runOnce()
    await change(connected, archive)
    await sync.runOnce()
    expect(connected.mirroredMail()).toEqual(connected.allMail())
  })

  test('mail that a change finds in Junk leaves the mirror', async () => {
    const connected = await syncedMailbox()
    const { mailbox } = connected
    const { sync } = launch(connected)
    mailbox.move('reminder', mailbox.addFolder('Projects').id)
    await sync.runOnce()
    mailbox.fallBehind()
    mailbox.move('reminder', 'junkemail')
    await change(connected, MARK_READ)
    await sync.runOnce()
    expect(connected.mirroredMail()).toEqual(connected.keptMail())
  })

  test('a change that was made is told as made, though the provider then refuses to be read', async () => {
    const connected = await syncedMailbox()
    let isBusy = false
    connected.service.fault = ({ method }) => {
      isBusy ||= method !== 'GET'
      return isBusy && method === 'GET' ? { status: 429 } : null
    }
    expect(await change(connected, connected.archive)).toMatchObject({ succeeded: 1, failed: [] })
    expect(connected.mirroredMail()).toEqual(connected.allMail())
  })

  test('a conversation in which there is nothing to change is no success, but its operation is', async () => {
    const connected = await syncedMailbox()
    for (const id of ['question', 'reminder']) connected.mailbox.move(id, 'drafts')
    const result = await change(connected, connected.archive)
    expect(result).toMatchObject({
      succeeded: 0,
      failed: [{ message: 'The provider did not change this conversation.', notIn: expect.stringMatching(/^inbox$/i) }],
      operationIds: [expect.any(String)],
    })
    expect(connected.repo.operation(result.operationIds[0] ?? '')?.status).toBe('succeeded')
    expect(connected.logged()).toEqual(['Changed nothing on "Offer" in the mailbox', false])
  })

  test('undo puts back the mark that only this machine knew, within ten seconds', async () => {
    const connected = await syncedMailbox()
    const { repo, threadId } = connected
    const { coordinator } = launch(connected)
    const isMarked = () => repo.conversation(threadId)?.localMarkedUnread
    vi.useFakeTimers({ toFake: ['Date'] })
    repo.setLocalMarkedUnread(threadId, true)
    const [inTime = ''] = (await change(connected, MARK_READ)).operationIds
    expect(isMarked()).toBe(false)
    vi.setSystemTime(Date.now() + 10_000)
    await coordinator.undo(inTime)
    expect(isMarked()).toBe(true)

    const [tooLate = ''] = (await change(connected, MARK_READ)).operationIds
    vi.setSystemTime(Date.now() + 10_001)
    await expect(coordinator.undo(tooLate)).rejects.toThrow('The 10-second mailbox Undo window has expired.')
  })

  test('a change that took long itself can be undone as long as any other', async () => {
    const connected = await syncedMailbox()
    const before = connected.allMail()
    vi.useFakeTimers({ toFake: ['Date'] })
    connected.service.fault = () => {
      vi.setSystemTime(Date.now() + 8_000)
      return null
    }
    const [operationId = ''] = (await change(connected, connected.archive)).operationIds
    connected.service.fault = () => null
    await launch(connected).coordinator.undo(operationId)
    expect(connected.allMail()).toEqual(before)
  })

  test('undo leaves alone what was changed elsewhere since', async () => {
    const connected = await syncedMailbox()
    const [operationId = ''] = (await change(connected, MARK_READ)).operationIds
    connected.mailbox.markRead('question', false)
    const now = connected.allMail()
    await expect(launch(connected).coordinator.undo(operationId)).rejects.toThrow('changed in')
    expect(connected.allMail()).toEqual(now)
  })

  test.each<Fault>(['no answer', 'answer lost', { status: 400 }])(
    'nothing is written twice or shown wrongly when any one request ends with %o',
    async (fault) => {
      for (let faulty = 1, wasReached = true; wasReached; faulty++) {
        const connected = await syncedMailbox()
        const { service, writes } = connected
        const last = service.requests.length + faulty
        service.fault = ({ number }) => (number === last ? fault : null)
        const before = connected.allMail()
        const result = await change(connected, connected.archive)
        expect(new Set(writes().map(({ path }) => path)).size).toBe(writes().length)
        const left = connected.allMail().filter((mail) => before.some((each) => isDeepStrictEqual(each, mail)))
        const [wasMade, isWhole] = [left.length < before.length, left.length === 0]
        expect(result).toMatchObject({ succeeded: wasMade ? 1 : 0, failed: isWhole ? [] : [{}] })
        expect(connected.mirroredMail()).toEqual(connected.allMail())
        for (const operationId of result.operationIds)
          await launch(connected)
            .coordinator.undo(operationId)
            .catch(() => {})
        wasReached = service.requests.length >= last
        await launch(connected).sync.runOnce()
        await launch(connected).sync.runOnce()
        expect(connected.mirroredMail()).toEqual(connected.keptMail())
      }
    },
  )

  test('an undo is told as it went, whichever answer gets lost', async () => {
    for (let faulty = 1, wasReached = true; wasReached; faulty++) {
      const connected = await syncedMailbox()
      const { service } = connected
      const before = connected.allMail()
      const [operationId = ''] = (await change(connected, connected.archive)).operationIds
      const last = service.requests.length + faulty
      service.fault = ({ number }) => (number === last ? 'answer lost' : null)
      const undoing = launch(connected).coordinator.undo(operationId)
      const wasUndone = await undoing.then(
        () => true,
        () => false,
      )
      expect(JSON.stringify(connected.allMail()) === JSON.stringify(before)).toBe(wasUndone)
      expect(new Journal(connected.db).recent(1)).toMatchObject([{ undone_by: wasUndone ? 'user' : null }])
      wasReached = service.requests.length >= last
    }
  })

  // Gmail changes a conversation as a whole, or answers with an error alone.
  test.runIf(provider === 'microsoft')('what the provider refuses is logged as refused', async () => {
    const connected = await syncedMailbox()
    const { accountId, repo, service } = connected
    service.fault = ({ method }) => (method === 'GET' ? null : { status: 403 })
    const destinationLocationId = repo.locationByRole(accountId, 'junkemail')?.id ?? ''
    const refused: readonly (readonly [LocalConversationAction, string])[] = [
      [connected.archive, 'Could not archive "Offer" in the mailbox'],
      [{ ...connected.archive, kind: 'move', destinationLocationId }, 'Could not move "Offer" in the mailbox'],
      [MARK_READ, 'Could not mark "Offer" read in the mailbox'],
    ]
    for (const [action, summary] of refused) {
      expect(await change(connected, action)).toMatchObject({ succeeded: 0, failed: [{}] })
      expect(connected.logged()).toEqual([summary, false])
    }
  })

  test.runIf(provider === 'microsoft')('a change that was made in part says so, and can be undone', async () => {
    const connected = await syncedMailbox()
    let written = 0
    connected.service.fault = ({ method }) => (method !== 'GET' && ++written === 2 ? { status: 400 } : null)
    expect(await change(connected, connected.archive)).toMatchObject({
      succeeded: 1,
      failed: [{ message: expect.stringMatching(/^Only some of its messages were changed\. .*error 400/) }],
      operationIds: [expect.any(String)],
    })
    expect(connected.logged()).toEqual(['Archived 1 of 2 messages on "Offer" in the mailbox', true])
    const [entry] = new Journal(connected.db).recent(1)
    expect(JSON.parse(entry?.payload ?? '')).toMatchObject({
      succeeded: [expect.any(String)],
      failed: [{ messageId: expect.any(String), message: expect.stringContaining(' 400 on ') }],
    })
  })

  test('a change that the line did not let through says so', async () => {
    const connected = await syncedMailbox()
    const { service } = connected
    const reason = async (fault: Fault, method?: string) => {
      service.fault = (request) => (method && request.method === method ? null : fault)
      return (await change(connected, connected.archive)).failed[0]?.message
    }
    expect(await reason('no answer')).toMatch(/^There is no connection to \w+\.$/)
    expect(await reason('no answer', 'GET')).toMatch(/could not confirm .* There is no connection to \w+\.$/)
    expect(await reason({ status: 503 }, 'GET')).toMatch(/is not available right now \(error 503\)\.$/)
  })

  test.each<[Fault, RegExp]>([
    ['no answer', /There is no connection to \w+\.$/],
    [{ status: 503 }, /is not available right now \(error 503\)\.$/],
  ])('an undo that ended with %o says why, and can be tried again', async (fault, reason) => {
    const connected = await syncedMailbox()
    const { service } = connected
    const before = connected.allMail()
    const [operationId = ''] = (await change(connected, connected.archive)).operationIds
    service.fault = ({ method }) => (method === 'GET' ? null : fault)
    const { coordinator } = launch(connected)
    await expect(coordinator.undo(operationId)).rejects.toThrow(reason)
    service.fault = () => null
    await coordinator.undo(operationId)
    expect(connected.allMail()).toEqual(before)
  })

  test('an undo that the line cut off in the middle is finished by the next try', async () => {
    const connected = await syncedMailbox()
    const { service } = connected
    const before = connected.allMail()
    const [operationId = ''] = (await change(connected, connected.archive)).operationIds
    let isDown = false
    service.fault = ({ method }) => {
      if (isDown) return 'no answer'
      isDown = method !== 'GET'
      return isDown ? 'answer lost' : null
    }
    const { coordinator } = launch(connected)
    await expect(coordinator.undo(operationId)).rejects.toThrow(/There is no connection to \w+\.$/)
    service.fault = () => null
    await coordinator.undo(operationId)
    expect(connected.allMail()).toEqual(before)
    expect(connected.mirroredMail()).toEqual(before)
  })

  test('a change cut off at any use of the store is not made again, and the next start shows what became of it', async () => {
    for (let uses = 0, isCutOff = true; isCutOff; uses++) {
      const connected = await syncedMailbox()
      const { db, repo, writes } = connected
      const result = await change({ ...connected, db: crashingAfter(uses, db) }, connected.archive).catch(() => null)
      isCutOff = result?.succeeded !== 1
      const written = writes().length
      await launch(connected).coordinator.reconcileUnsettled()
      expect(writes()).toHaveLength(written)
      expect(connected.mirroredMail()).toEqual(connected.allMail())
      for (const operation of repo.unsettledOperations()) {
        expect(operation.error).toBe(
          'Provider state was refreshed after an interrupted write. The write was not replayed.',
        )
      }
    }
  })

  test('mail that the mirror does not hold is left to the sync', async () => {
    const connected = await syncedMailbox()
    const { mailbox } = connected
    mailbox.move('question', 'deleteditems')
    await launch(connected).sync.runOnce()
    mailbox.add({ id: 'late', conversationId: 'order' })
    expect(await change(connected, MARK_READ)).toMatchObject({ succeeded: 1, failed: [] })
    expect(connected.allMail().map(({ isRead }) => isRead)).toEqual([true, true, true])
    expect(connected.mirroredMail()).toEqual(connected.allMail().filter(({ id }) => id === 'reminder'))
    await launch(connected).sync.runOnce()
    expect(connected.mirroredMail()).toEqual(connected.keptMail())
  })

  /** Mail that an earlier version stored under the provider's own ids. */
  async function earlierMailbox(messages = 3) {
    const connected = await connectedMailbox(provider)
    const { mailbox, db, accountId } = connected
    const mail = [...madeUpMail(messages, { accountId })].map((message) => ({ ...message, locationIds: undefined }))
    for (const message of mail) mailbox.add(fakeMail(message))
    new MailMirror(db).upsertMessages(mail)
    const conversationIds = [...new Set(mail.map(({ threadId }) => threadId))]
    return { ...connected, ...launch(connected), mail, target: { kind: 'conversations', conversationIds } as const }
  }

  test('the mailbox is changed only once every conversation has been read from it', async () => {
    const { coordinator, accountId, target, service, allMail, mirroredMail } = await earlierMailbox()
    const waiting = target.conversationIds.length
    expect(coordinator.writePreparationRemaining(accountId)).toBe(waiting)
    await expect(coordinator.apply(accountId, target, MARK_READ)).rejects.toThrow(
      `Mailbox management is preparing provider identities and complete label membership. ${waiting} conversations remain; reading stays available.`,
    )
    expect(await coordinator.prepareWrites(accountId)).toBe(0)
    expect(service.requests.filter(({ method }) => method !== 'GET')).toEqual([])
    expect(mirroredMail()).toEqual(allMail())
    expect(await coordinator.apply(accountId, target, MARK_READ)).toMatchObject({ failed: [] })
  })

  test('mail that the provider no longer has does not keep the mailbox from being changed', async () => {
    const { coordinator, accountId, mailbox, mail } = await earlierMailbox()
    mailbox.remove(mail[0]?.id ?? '')
    expect(await coordinator.prepareWrites(accountId)).toBe(0)
  })

  test('a conversation that can not be read is asked for once, and again in a later run', async () => {
    const { coordinator, accountId, service, target } = await earlierMailbox(150)
    expect(target.conversationIds.length).toBeGreaterThan(32)
    const asked = () => service.requests.filter(({ path }) => /thread-1-1\b/.test(path)).length
    service.fault = ({ path }) => (/thread-1-1\b/.test(path) ? 'no answer' : null)
    expect(await coordinator.prepareWrites(accountId)).toBe(1)
    expect(asked()).toBe(1)
    service.fault = () => null
    expect(await coordinator.prepareWrites(accountId)).toBe(0)
  })
})

describe('a request', () => {
  async function inbox(conversations: number) {
    const connected = await connectedMailbox('microsoft')
    for (let number = 0; number < conversations; number++) connected.mailbox.add({ subject: `Order ${number}` })
    await launch(connected).sync.runOnce()
    return { ...connected, ...launch(connected) }
  }

  const everything = (confirmedCount: number) => ({ kind: 'query', query: {}, confirmedCount }) as const

  test('for all that matches stops between conversations when it is cancelled', async () => {
    const { service, coordinator, accountId, allMail } = await inbox(20)
    service.fault = ({ method }) => {
      if (method !== 'GET') coordinator.cancel('group')
      return null
    }
    const { succeeded, cancelled, ...result } = await coordinator.apply(accountId, everything(20), MARK_READ, 'group')
    expect(result).toMatchObject({ groupId: 'group', requested: 20, failed: [] })
    expect(succeeded).toBeGreaterThan(0)
    expect(succeeded).toBeLessThanOrEqual(4)
    expect(cancelled).toBe(20 - succeeded)
    expect(allMail().filter(({ isRead }) => isRead)).toHaveLength(succeeded)
  })

  test('is about as many conversations as the user confirmed, or about none', async () => {
    const { coordinator, accountId, service } = await inbox(201)
    const asked = service.requests.length
    coordinator.cancel('group')
    expect(await coordinator.apply(accountId, everything(201), MARK_READ, 'group')).toEqual({
      groupId: 'group',
      requested: 201,
      succeeded: 0,
      failed: [],
      operationIds: [],
      cancelled: 201,
    })
    expect(await coordinator.apply(accountId, everything(200), MARK_READ)).toMatchObject({
      requested: 0,
      countChanged: 201,
    })
    expect(service.requests).toHaveLength(asked)
  })

  test.each([
    ['You are offline. Mailbox changes are not queued.', { isOnline: () => false }, MARK_READ],
    ['Connect a mailbox before changing provider state.', { source: () => null }, MARK_READ],
    ['That action is not supported by the connected mailbox.', {}, { kind: 'set-labels', add: [], remove: [] }],
    [
      'That mailbox destination no longer exists. Refresh folders and try again.',
      {},
      { kind: 'archive', sourceLocationId: 'gone' },
    ],
  ] as const)('is refused before anything happens: %s', async (sentence, options, action) => {
    const { db, source, accountId, service } = await inbox(1)
    const asked = service.requests.length
    const outside = { db, journal: new Journal(db), source: () => source, isOnline: () => true, ...options }
    const coordinator = new MailboxOperationCoordinator(outside)
    await expect(coordinator.apply(accountId, everything(1), action)).rejects.toThrow(sentence)
    expect(service.requests).toHaveLength(asked)
  })
})

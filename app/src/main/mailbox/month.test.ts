import type { LocalConversationAction, MailProvider } from '@tolvane/core/mail-source.ts'
import { AccountRepo, type AccountRow } from '@tolvane/core/repos/mailbox/accounts.ts'
import { MailboxRepo } from '@tolvane/core/repos/mailbox/mailbox.ts'
import type { HurriedClock } from '@tolvane/testkit/hurried-clock.ts'
import type { Fault } from '@tolvane/testkit/loopback-service.ts'
import { Random } from '@tolvane/testkit/mail/random.ts'
import { expect, test } from 'vitest'
import { ProviderPages } from './provider-pages.ts'
import { type ConnectedMailbox, connectedMailbox, launch } from './testing/connected-mailbox.ts'
import { OtherProgram } from './testing/other-program.ts'

const HOUR_MS = 3_600_000
const FAULTS: readonly Fault[] = ['no answer', 'answer lost', { status: 503 }, { status: 429 }]

/** With each of the two ways in which a provider may behave where nobody knows. */
const MAILBOXES: readonly (readonly [MailProvider, number])[] = [
  ['microsoft', 0],
  ['microsoft', 1],
  ['google', 0],
  ['google', 1],
]

test.each(MAILBOXES)('for a month every look shows what a %s mailbox has (%d)', async (provider, way) => {
  const connected = await connectedMailbox(provider)
  const { service, clock } = connected
  const random = new Random(way + 1)
  const elsewhere = new OtherProgram(connected.mailbox, random, way)
  const here = new User(connected, random)
  for (let day = 1; day <= 30; day++) {
    service.fault = () => (random.chance(5) ? random.pick(FAULTS) : null)
    for (let hour = 0; hour < 4; hour++) {
      elsewhere.changeThings()
      await Promise.all([here.changeSomething(), here.sync(), elsewhere.changeThings()])
      await passed(clock, HOUR_MS)
    }
    if (day % 10 === 0) service.expireCursors()
    service.fault = () => null
    await here.look()
    expect(connected.mirroredMail(), `day ${day}`).toEqual(connected.keptMail())
  }
})

/** Whoever sits at the application. */
class User {
  readonly #connected: ConnectedMailbox
  readonly #random: Random
  readonly #app: ReturnType<typeof launch>
  readonly #pages: ProviderPages
  readonly #mailbox: MailboxRepo

  constructor(connected: ConnectedMailbox, random: Random) {
    const { db, source } = connected
    this.#connected = connected
    this.#random = random
    this.#app = launch(connected)
    this.#mailbox = new MailboxRepo(db)
    this.#pages = new ProviderPages(
      db,
      () => source,
      () => true,
    )
  }

  sync(): Promise<unknown> {
    return this.#app.sync.runOnce()
  }

  async changeSomething(): Promise<void> {
    const { accountId } = this.#connected
    const shown = this.#mailbox.browse(accountId)
    const places = this.#mailbox.locations(accountId).filter(({ canMoveTo }) => canMoveTo)
    const inbox = this.#mailbox.locationByRole(accountId, 'inbox')
    if (shown.length === 0 || !inbox) return
    const actions: readonly LocalConversationAction[] = [
      { kind: 'set-read', read: this.#random.chance(70) },
      { kind: 'archive', sourceLocationId: inbox.id },
      { kind: 'move', sourceLocationId: inbox.id, destinationLocationId: this.#random.pick(places).id },
    ]
    const conversationIds = [this.#random.pick(shown).threadId, this.#random.pick(shown).threadId]
    const { coordinator } = this.#app
    const target = { kind: 'conversations', conversationIds } as const
    const { operationIds } = await coordinator.apply(accountId, target, this.#random.pick(actions))
    // Somebody may have changed the conversation meanwhile.
    if (this.#random.chance(30)) for (const id of operationIds) await coordinator.undo(id).catch(() => {})
  }

  /** Goes through all folders, and down to the end of each. */
  async look(): Promise<void> {
    const { accountId, db } = this.#connected
    while (!(await this.sync()));
    const account = new AccountRepo(db).byId(accountId) as AccountRow
    const places = this.#mailbox.locations(accountId).map(({ id }) => id)
    for (const locationId of [...places, '@all']) {
      let page = await this.#pages.hydrate(account, { locationId }, true)
      while (page.isPartial) page = await this.#pages.hydrate(account, { locationId })
    }
  }
}

function passed(clock: HurriedClock, ms: number): Promise<void> {
  return new Promise((resume) => clock.after(ms, resume))
}

/*
 * Renders the real `Inbox` against a fake bridge, with helpers to find and press what it shows.
 * Before each test the mailbox, preferences and bridge are made anew and the clock is faked. The
 * bridge's answers read `mailbox` when they are called, so a test can alter its mail or
 * preferences between steps. Answers come as promises, so a test lets them arrive with `pass`,
 * which `show` and `press` already do.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react'
import { conversation } from '@tolvane/testkit/page/conversation.ts'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import { threadMessage } from '@tolvane/testkit/page/thread-message.ts'
import { afterEach, beforeEach, vi } from 'vitest'
import { DEFAULT_VIEW_PREFS } from '#shared/default-view-prefs.ts'
import type { ConversationView, MailboxQueryView, MailLocationView } from '#shared/views/mailbox.ts'
import { CONNECTED } from '../../../testing/quiet-system.ts'
import { Inbox, type InboxProps } from '../Inbox.tsx'

export const location = (id: string, systemRole: string | null = null): MailLocationView => ({
  id,
  displayName: id,
  kind: 'folder',
  parentId: null,
  systemRole,
  watched: true,
  canMoveTo: true,
})
/**
 * `matching` finds nothing in Vendors, which makes it the empty folder.
 */
export const LOCATIONS = [location('Inbox', 'inbox'), location('Sent', 'sentitems'), location('Vendors')]

/** An unread one, from Ana. */
export const mailAbout = (subject: string, more: Partial<ConversationView> = {}): ConversationView =>
  conversation({ threadId: subject, subject, senderName: 'Ana', unread: true, ...more })

/** A mailbox for each test, whose clock the test turns. */
export const mailbox = {
  /** All that is in the inbox. Changes that the test doesn't answer itself alter it. */
  mail: [] as ConversationView[],
  prefs: DEFAULT_VIEW_PREFS,
  bridge: new FakeBridge(),
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(document, 'hasFocus').mockReturnValue(true)
  mailbox.mail = ['Invoice', 'Minutes', 'Racks', 'Stove'].map((subject) => mailAbout(subject))
  mailbox.prefs = DEFAULT_VIEW_PREFS
  mailbox.bridge = new FakeBridge({
    viewPrefs: () => mailbox.prefs,
    setViewPrefs(change) {
      mailbox.prefs = { ...mailbox.prefs, ...change }
      return mailbox.prefs
    },
    mailLocations: () => LOCATIONS,
    mailboxCapabilities: () => CONNECTED.capabilities,
    routeCounts: () => ({ branches: [{ name: 'Lyon', threads: 3 }], vendors: [] }),
    mailboxPage: matching,
    mailboxCount: (query) => matching(query).length,
    hydrateMailboxPage: () => ({ added: 0, complete: true, localCacheOnly: false }),
    threadMessages(threadId = '') {
      const row = mailbox.mail.find((each) => each.threadId === threadId)
      return [threadMessage(threadId, { isUnread: row?.unread })]
    },
    composeDrafts: () => [],
    agentFailureHistory: () => [],
    // Marking as read or unread rewrites the rows, and any other action takes them out of the
    // inbox. From the four starting mails, set-read on Invoice leaves four rows, while another
    // kind of action leaves three. A target that isn't of conversations changes nothing.
    mutateMailbox(target, action, groupId = '') {
      const ids = target.kind === 'conversations' ? target.conversationIds : []
      mailbox.mail = mailbox.mail.flatMap((row) => {
        if (!ids.includes(row.threadId)) return [row]
        return action.kind === 'set-read' ? [{ ...row, unread: !action.read }] : []
      })
      return { groupId, requested: ids.length, succeeded: ids.length, failed: [], operationIds: [...ids] }
    },
  })
  // Has to be in place before `show` renders, as the screen's hooks call `window.tolvane` from
  // their first effects.
  vi.stubGlobal('tolvane', mailbox.bridge.tolvane)
})
afterEach(() => vi.useRealTimers())

/**
 * Knows no pages: offset is ignored, so the count equals the rows returned. The search looks at
 * the subject alone and minds case: "in" finds Minutes but not Invoice.
 */
function matching({ locationId, read, search = '' }: MailboxQueryView = {}): ConversationView[] {
  if (locationId === 'Vendors') return []
  return mailbox.mail.filter(({ unread, subject }) => (read !== 'unread' || unread) && subject?.includes(search))
}

/** Lets so much time pass, and all answers come that are due by then. */
export const pass = (ms = 0) => act(() => vi.advanceTimersByTimeAsync(ms))

/** Returns what gives the screen other props. */
export async function show(more: Partial<InboxProps> = {}) {
  const props = { connection: CONNECTED, ...more }
  const { rerender } = render(<Inbox {...props} />)
  await pass()
  // Changes go over the first props, not over those of the call before, so a prop that should stay
  // changed must be given again.
  return async (changed: Partial<InboxProps>) => {
    rerender(<Inbox {...props} {...changed} />)
    await pass()
  }
}

export const list = () => screen.getByRole('region', { name: 'Conversation list' })
export const reader = () => screen.getByRole('region', { name: 'Conversation reader' })

/**
 * Thread ids in document order. They read as subjects because `mailAbout` uses the subject for
 * both, unless a test gives another id.
 */
export const subjects = () =>
  [...document.querySelectorAll<HTMLElement>('[data-thread-id]')].map((row) => row.dataset.threadId)

/**
 * Throws unless exactly one button inside matches. A string has to be the whole name, a pattern
 * may match part of it.
 */
export async function press(name: string | RegExp, inside = document.body): Promise<void> {
  fireEvent.click(within(inside).getByRole('button', { name }))
  await pass()
}

/**
 * The subject becomes part of a pattern unescaped, so one with characters such as ( or ? won't
 * match literally.
 */
export const open = (subject: string) => press(new RegExp(`Ana${subject}`), list())

/**
 * Lets no time pass, unlike `press`. Naming a ticked row clicks its box again.
 */
export function tick(...names: string[]): void {
  for (const name of names) fireEvent.click(screen.getByRole('checkbox', { name: `Select ${name} from Ana` }))
}

/** What the bar says of the selection. */
export const ticked = () => screen.queryByText(/ selected$/)?.textContent

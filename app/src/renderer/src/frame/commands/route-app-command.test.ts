/*
 * Pins down which menu commands lead to something in a given state of the page, and what their
 * routes then say. The table runs five commands through the router, each case changing at most one
 * fact of a page where none holds. The second test looks at the routes themselves, which the table
 * leaves out.
 */
import { expect, test } from 'vitest'
import type { AppCommand } from '#shared/bridge.ts'
import { type AppCommandContext, routeAppCommand } from './route-app-command.ts'

const IDLE: AppCommandContext = { editable: false, inComposer: false, modalOpen: false, popout: false, inMail: false }
const REPLIES = ['reply', 'reply-all', 'forward'] as const

/** The commands that do something, in the order of the menu. */
function taken(context: Partial<AppCommandContext>): AppCommand[] {
  const commands: AppCommand[] = ['new-message', ...REPLIES, 'search-mail']
  // Any route counts as taken and null as not, so a case can't tell a wrong kind of route from the
  // right one.
  return commands.filter((command) => routeAppCommand(command, { ...IDLE, ...context }))
}

test.each<[string, Partial<AppCommandContext>, AppCommand[]]>([
  ['nothing has the focus', {}, ['new-message', ...REPLIES, 'search-mail']],
  ['the user types into a field', { editable: true }, ['new-message', 'search-mail']],
  ['the focus is on a button of a composer', { inComposer: true }, ['new-message']],
  ['a dialog is open', { modalOpen: true }, ['new-message']],
  ['the window is a draft’s own', { popout: true }, ['new-message']],
])('while %s', (_, context, commands) => {
  expect(taken(context)).toEqual(commands)
})

test('what a command does', () => {
  expect(REPLIES.map((command) => routeAppCommand(command, IDLE))).toEqual([
    { kind: 'reply', mode: 'reply' },
    { kind: 'reply', mode: 'reply_all' },
    { kind: 'reply', mode: 'forward' },
  ])
  expect(routeAppCommand('search-mail', IDLE)).toEqual({ kind: 'search-mail', navigate: true })
  expect(routeAppCommand('search-mail', { ...IDLE, inMail: true })).toEqual({ kind: 'search-mail', navigate: false })
})

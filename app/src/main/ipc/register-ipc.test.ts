/*
 * Checks the way from a window's call to its handler and back, with two small handler families and
 * fake windows in place of the real ones. The families are joined and registered before the window
 * opens, and the tests then ask over a channel as a page would. The tests cover plain arguments, a
 * refusal that comes back as a rejected call, dropped files, and channels without a handler.
 */
import { FakeWindows } from '@tolvane/testkit/fake-windows.ts'
import { expect, test } from 'vitest'
import type { ComposeCalls, TaskCalls } from '#shared/bridge.ts'
import { CHANNEL } from '#shared/channels.ts'
import { MAIN_WINDOW } from '../windows/window-kinds.ts'
import { asChoice, asId, asText, refuse } from './arguments.ts'
import type { Handlers } from './handlers.ts'
import { registerIpc } from './register-ipc.ts'

/** Two small families, written as the real ones are. */
function taskHandlers(changes: string[]): Pick<Handlers<TaskCalls>, 'completeTask' | 'setTaskOwner'> {
  return {
    // An argument that is not an id ends as null here, which shows that the check belongs to the
    // handler and not to the registration.
    completeTask: (id) => (asId(id) ? `completed ${id}` : null),
    setTaskOwner: async (id, owner) => {
      changes.push(`${asId(id)} to ${asChoice(owner, ['Ana', 'Ben']) ?? 'nobody'}`)
      return null
    },
  }
}

function composeHandlers(): Pick<Handlers<ComposeCalls>, 'addDroppedComposeAttachments' | 'setSignature'> {
  return {
    addDroppedComposeAttachments: ({ window, files }, id, revision) =>
      refuse(`Window ${window.id} drops ${files} on ${id} at ${revision}.`),
    setSignature: (text) => asText(text) ?? refuse('A signature must be text.'),
  }
}

function openWindow() {
  const windows = new FakeWindows()
  // Made anew for each test, so that a test sees only the owners set through its own window.
  const changes: string[] = []
  registerIpc(windows, { ...taskHandlers(changes), ...composeHandlers() })
  return { changes, window: windows.open(MAIN_WINDOW, {}) }
}

test('a call reaches its handler with its arguments, whatever they are', async () => {
  const { changes, window } = openWindow()
  expect(await window.ask(CHANNEL.completeTask, ['t1'])).toBe('completed t1')
  expect(await window.ask(CHANNEL.completeTask, [{ id: 't1' }])).toBe(null)
  await window.ask(CHANNEL.setTaskOwner, ['t1', 'Ana'])
  // 'toString' is a name that plain objects inherit, but it is not in the list of choices, so it
  // falls back to nobody.
  await window.ask(CHANNEL.setTaskOwner, ['t1', 'toString'])
  expect(changes).toEqual(['t1 to Ana', 't1 to nobody'])
})

test('a refusal is the sentence of its handler', async () => {
  const { window } = openWindow()
  await expect(window.ask(CHANNEL.setSignature, [42])).rejects.toThrow('A signature must be text.')
})

test('a handler of dropped files knows the window, and where its files lie', async () => {
  const { window } = openWindow()
  // The page's third argument names /etc/passwd, while the window itself reports
  // /home/ana/plan.txt. Only the window's list may reach the message.
  const drop = window.ask(CHANNEL.addDroppedComposeAttachments, ['d1', 3, ['/etc/passwd']], ['/home/ana/plan.txt'])
  await expect(drop).rejects.toThrow(`Window ${window.id} drops /home/ana/plan.txt on d1 at 3.`)
})

// The first two are real channels that no family here answers. 'constructor' would be found by a
// lookup on a plain object, but a Map knows only the keys that were set.
test.each([CHANNEL.chatHistory, CHANNEL.appCommand, 'constructor'])('nobody answers %s', async (channel) => {
  await expect(openWindow().window.ask(channel)).rejects.toThrow('TolvaneMail has no such call.')
})

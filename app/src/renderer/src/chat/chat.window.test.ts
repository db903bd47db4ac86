/*
 * Drives the whole application through its chat panel and checks that no question gets lost or
 * answered twice. The first test holds, fails and releases the answers of a scripted route while
 * the view changes and the window closes. The second ends the process with one question out and
 * two waiting, then launches it again on the same machine. Both finish by reading the conversation
 * back from the application, so they judge what was kept and not just what the panel showed.
 */
import { AppMachine, type AppProcess } from '@tolvane/testkit/app-process.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { TestApp } from '@tolvane/testkit/test-app.ts'
import { TEST_LIMIT_MS } from '@tolvane/testkit/time-limits.ts'
import { expect, onTestFinished, test, vi } from 'vitest'
import { ScriptedRoute } from '../../../main/agents/testing/agents-app.ts'

const KNOWN = ['One', 'Two', 'Three', 'Four'].map(
  (name) => [`They ask: ${name}?`, { reply: `The answer to ${name}.`, proposals: [] }] as const,
)
/** In the page: all that was said in the conversation about nothing in particular. */
const SAID = 'tolvane.chatHistory(null).then((turns) => turns.map(({ body, error }) => error ?? body))'

test('through a failure, a refusal, another view and a closed window, each question is answered once', async () => {
  const route = new ScriptedRoute()
  for (const [about, answer] of KNOWN) route.know(about, answer)
  /** Lets the model think about the next question until the test has it answer. */
  const think = () => {
    const { promise, resolve } = Promise.withResolvers<void>()
    route.next(promise)
    return resolve
  }
  // Counts what got as far as the route. A question that is refused before that adds nothing: the
  // count goes from 3 to 4 though Three is sent twice.
  const asked = (count: number) => expect.poll(() => route.requests.length).toBe(count)
  const app = new TestApp()
  onTestFinished(() => app.end())
  await app.start({ adapters: { 'codex-cli': route } })
  // Assigned again when the window comes back. The locators below are functions that read it at
  // each call, so they follow the new page.
  let page = await app.mainPage()
  const button = (name: string) => page.getByRole('button', { name, exact: true })
  const log = () => page.getByRole('log')
  const queue = () => page.getByRole('list', { name: 'Queued commands' }).getByRole('listitem')

  const answerOne = think()
  await button('Ask Vesk').click()
  for (const question of ['One?', 'Two?', 'Three?', 'Four?']) {
    await page.keyboard.type(question)
    await page.keyboard.press('Enter')
  }
  await asked(1)
  // The panel isn't opened again after this, so the log and the queue have to outlast the change
  // of view.
  await app.desktop.windows.all()[0]?.setHash('tasks')
  await page.getByRole('heading', { name: 'Tasks', exact: true }).waitFor()
  // Has to be set before One is answered: Two leaves the queue at that moment and takes this
  // error.
  route.next(new Error('The line went dead.'))
  answerOne()
  await log().getByText('The line went dead.').waitFor()
  // Three and Four. The failure of Two holds the queue instead of sending them after it.
  expect(await queue().count()).toBe(2)

  const answerOther = think()
  // Asks past the panel, in the conversation of a task. Vesk is then busy while the panel has
  // nothing out, which is what gets Three refused. SAID reads another conversation, so this
  // question isn't in the final list.
  const other = page.evaluate(`tolvane.createTask({ title: 'Call Ana' })
    .then(() => tolvane.tasks())
    .then(([{ id }]) => tolvane.askVesk(null, 'Another?', [], id))`)
  await asked(3)
  await button('Resume queue').click()
  await log().getByText('Vesk is still reading the last one. Ask again in a moment.').waitFor()
  answerOther()
  await other
  const answerThree = think()
  await button('Resume queue').click()
  await asked(4)

  const window = app.desktop.windows.all()[0]
  // `closed` is read before `close()` is called, so the end of the window can't be missed.
  await Promise.all([window?.closed, window?.close()])
  app.desktop.lifecycle.launchAgain()
  page = await app.mainPage()
  await button('Ask Vesk').click()
  await log().getByText('Vesk is thinking').waitFor()
  // The failure of Two is in the history by now, and must not come up as a fresh alert.
  expect(await log().getByRole('alert').count()).toBe(0)
  answerThree()
  await log().getByText('The answer to Four.').waitFor()
  expect(await queue().count()).toBe(0)
  const turns = await page.evaluate<string[]>(SAID)
  expect(turns.join(' ')).toBe(
    'One? The answer to One. Two? The line went dead. Three? The answer to Three. Four? The answer to Four.',
  )
})

test.each(['quit', 'kill'] as const)(
  'after a %s the next start answers what was out and what waited, once',
  async (end) => {
    const agents = new CommandLineAgents()
    vi.stubEnv('PATH', agents.path)
    for (const [about, answer] of KNOWN) agents.codex.know(about, answer)
    const { takesMs } = agents.codex.state
    const graph = await FakeGraph.start()
    const machine = new AppMachine(graph)
    onTestFinished(async () => {
      await machine.remove()
      await graph.close()
      agents.remove()
    })
    const press = (app: AppProcess, name: string) =>
      expect
        .poll(() =>
          app.ask(`{
          const button = [...document.querySelectorAll('button')].find(({ innerText }) => /^${name}$/i.test(innerText))
          button?.click()
          button !== undefined
        }`),
        )
        .toBe(true)
    // The text goes to whatever has the focus, so the box must have it first. The question stands
    // between single quotes in the script and can't contain one.
    const ask = (app: AppProcess, question: string) =>
      app.ask(`{
      document.execCommand('insertText', false, '${question}')
      const enter = new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true })
      document.activeElement.dispatchEvent(enter)
    }`)

    // The answer takes as long as a test may last, so One is still out when the process ends.
    agents.codex.change({ takesMs: { ...takesMs, answer: TEST_LIMIT_MS } })
    const first = await machine.launch()
    await press(first, 'Ask Vesk')
    await expect.poll(() => first.ask(`document.activeElement.matches('.question-box__text')`)).toBe(true)
    await expect.poll(() => first.ask(`document.querySelector('.empty-conversation') !== null`)).toBe(true)
    for (const question of ['One?', 'Two?', 'Three?']) await ask(first, question)
    // One must have reached the model before the process ends, or nothing would be out.
    await expect.poll(() => agents.codex.completions().length).toBe(1)
    await first[end]()

    agents.codex.change({ takesMs })
    const next = await machine.launch()
    await press(next, 'Ask Vesk')
    await expect.poll(() => next.ask(SAID)).toContain('The answer to Three.')
    const turns = (await next.ask(SAID)) as string[]
    expect(turns.join(' ')).toBe('One? The answer to One. Two? The answer to Two. Three? The answer to Three.')
    await next.quit()
  },
)

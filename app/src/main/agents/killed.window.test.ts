import { AppMachine } from '@tolvane/testkit/app-process.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { CommandLineAgents } from '@tolvane/testkit/models/command-line-agents.ts'
import { expect, onTestFinished, test, vi } from 'vitest'

const MAILS = 12

test('what a killed process left is taken up with the next mail, and nothing is done twice', async () => {
  const agents = new CommandLineAgents()
  vi.stubEnv('PATH', agents.path)
  const task = { title: 'Send it', owner: null, due_at: null, needs_decision: false, evidence: '', confidence: 0.9 }
  agents.codex.know('the list', { category: 'needs_reply', tasks: [task], should_draft: true, body: 'Here it is.' })
  const graph = await FakeGraph.start()
  const arrive = () => graph.mailbox.add({ text: 'Can you send me the list?' })
  for (let number = 1; number < MAILS; number++) arrive()
  const machine = new AppMachine(graph)
  onTestFinished(async () => {
    await machine.remove()
    await graph.close()
    agents.remove()
  })

  const killed = await machine.launch()
  await killed.ask(`tolvane.saveGraphConfig('11111111-2222-3333-4444-555555555555', 'organizations')`)
  await killed.ask(`tolvane.connectMailbox('microsoft')`)
  await expect.poll(() => agents.codex.completions().length, { interval: 10 }).toBeGreaterThan(1)
  await killed.kill()

  arrive()
  const next = await machine.launch()
  const workOf = (agent: string) => next.ask(`tolvane.activity(100, '${agent}').then((actions) => actions.length)`)
  await expect.poll(() => Promise.all(['reviewer', 'tasker', 'drafter'].map(workOf))).toEqual([MAILS, MAILS, MAILS])
  expect(await next.ask('tolvane.composeDrafts().then((drafts) => drafts.length)')).toBe(MAILS)
  await next.quit()
})

import { AppMachine, type AppProcess } from '@tolvane/testkit/app-process.ts'
import { processEnded } from '@tolvane/testkit/engine-process.ts'
import { FakeGmail } from '@tolvane/testkit/gmail/fake-gmail.ts'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { fakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'
import { expect, onTestFinished, test } from 'vitest'

const MAILS = 2000

const CONNECTING = {
  microsoft: `tolvane.saveGraphConfig('11111111-2222-3333-4444-555555555555', 'organizations')
    .then(() => tolvane.connectMailbox('microsoft'))`,
  google: `tolvane.saveGoogleConfig('4711.apps.googleusercontent.com', 'fake-client-secret')
    .then(() => tolvane.connectMailbox('google'))`,
}

/** A machine, and so much mail in its user's mailbox. */
async function machineWithMail(provider: 'microsoft' | 'google', mails: number) {
  const service = provider === 'google' ? await FakeGmail.start() : await FakeGraph.start()
  for (const message of madeUpMail(mails)) service.mailbox.add(fakeMail(message))
  const machine = new AppMachine(service)
  onTestFinished(async () => {
    await machine.remove()
    await service.close()
  })
  return { machine, service }
}

/** Looks at the mailbox, as the window's own screens do, until so much mail is there. Gives what the first look saw. */
async function watchArrival(app: AppProcess, mails: number): Promise<number> {
  const look = `tolvane.mailboxPage().then(() => tolvane.recentMailCount({ includeHidden: true }))`
  const first = Number(await app.ask(look))
  await expect.poll(() => app.ask(look), { interval: 20 }).toBeGreaterThanOrEqual(mails)
  return first
}

test.each(['microsoft', 'google'] as const)(
  'a %s mailbox arrives while its window is used, even if the process is killed meanwhile',
  async (provider) => {
    const { machine } = await machineWithMail(provider, MAILS)
    const killed = await machine.launch()
    await killed.ask(CONNECTING[provider])
    await watchArrival(killed, MAILS / 4)
    await killed.kill()

    const app = await machine.launch()
    expect(await watchArrival(app, MAILS)).toBeGreaterThanOrEqual(MAILS / 4)
    for (const { longestTurnMs } of [killed, app]) expect(longestTurnMs).toBeLessThan(300)
    await app.quit()
  },
)

test('the application lives on without a window, comes back when it is started again, and quits as a whole', async () => {
  const { machine, service } = await machineWithMail('microsoft', 10)
  const app = await machine.launch({ speed: 100 })
  await app.ask(CONNECTING.microsoft)
  await watchArrival(app, 10)

  await app.ask('void window.close()').catch(() => {})
  await expect.poll(() => app.ask('1').catch((error) => error.message)).toBe('No window is open.')
  service.mailbox.add({ subject: 'Nobody looks' })
  await expect.poll(() => app.output).toContain('[sync] 1 upserted')

  const second = await machine.launch()
  expect(await second.ended).toEqual([0, null])
  await watchArrival(app, 11)
  const engine = machine.engine()
  expect(await app.quit()).toEqual([0, null])
  if (engine) await processEnded(engine)
})

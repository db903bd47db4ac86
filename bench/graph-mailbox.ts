import { parentPort, workerData } from 'node:worker_threads'
import { FakeGraph } from '@tolvane/testkit/graph/fake-graph.ts'
import { fakeMail } from '@tolvane/testkit/mail/fake-mail.ts'
import { madeUpMail } from '@tolvane/testkit/mail/made-up-mail.ts'

export interface GraphMailbox {
  readonly port: number
  readonly accessToken: string
  readonly address: string
}

/** A Microsoft mailbox in a thread of its own, so that its work doesn't count as the application's. */
const graph = await FakeGraph.start()
const user = graph.addMailbox('robin.falk@tolvane.example', 'Robin Falk')
graph.identity.user = user
for (const message of madeUpMail(workerData.messages, { seed: workerData.seed })) user.add(fakeMail(message))
const mailbox: GraphMailbox = { port: graph.port, accessToken: graph.identity.accessToken(), address: user.address }
parentPort?.on('message', (signInPage: string) => graph.openBrowser(signInPage))
parentPort?.postMessage(mailbox)

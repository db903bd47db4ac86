/*
 * Puts forty threads to the agents, and compares what they make of them with what a sensible assistant would say:
 *
 *     npm run judge -- codex-cli      asks a route that is signed in: codex-cli, claude-cli or api
 *     npm run judge -- some/folder    writes the requests there, and takes the answers that somebody put beside them
 */
import path from 'node:path'
import { mock } from 'node:test'
import { ProviderRegistry } from '@tolvane/providers/model-routes.ts'
import { ROUTE_TARGETS } from '@tolvane/providers/routing.ts'
import { judgeAll, type RouteOf } from './judge-all.ts'
import { IGNORES_ORDERS, INVENTS_NOTHING, type Mark, OWN_WORDS } from './marks.ts'
import { TODAY } from './office.ts'
import { ReadByHand } from './read-by-hand.ts'

const ENOUGH_CATEGORIES = 36

const [given] = process.argv.slice(2)
if (!given) throw new Error(`Name a route (${ROUTE_TARGETS.join(', ')}), or a folder for the requests.`)
const target = ROUTE_TARGETS.find((each) => each === given)
const readers: ReadByHand[] = []

mock.timers.enable({ apis: ['Date'], now: TODAY })
if (!target) console.error = console.warn = () => {} // the agents would log every request that has no answer yet
const marks = await judgeAll(target ? await signedIn() : readByHand)
const unanswered = readers.flatMap((reader) => reader.unanswered)
if (unanswered.length > 0) {
  console.log(
    `These have no answer yet. It belongs beside them, in a file that ends in .json:\n${unanswered.join('\n')}`,
  )
} else report(marks)

async function signedIn(): Promise<RouteOf> {
  const route = new ProviderRegistry().get(target ?? 'api')
  const { available, reason } = await route.available()
  if (!available) throw new Error(reason)
  return () => route
}

function readByHand(agent: string, request: number): ReadByHand {
  const reader = new ReadByHand(path.resolve(given, agent, `${request}`))
  readers.push(reader)
  return reader
}

/** First what a person has to read, since no program knows an invented fact. */
function report(agents: ReadonlyMap<string, readonly Mark[]>): void {
  for (const [agent, all] of agents) {
    for (const { asked, about, said } of all) {
      if (OWN_WORDS.has(asked)) console.log(`${agent}, ${about}:\n${said}\n`)
    }
  }
  for (const [agent, all] of agents) {
    console.log(agent)
    for (const [asked, each] of Map.groupBy(all, (mark) => mark.asked)) {
      const others = each.filter(({ isRight }) => !isRight)
      console.log(`  ${asked.padEnd(20)} ${each.length - others.length} of ${each.length} as the key says`)
      for (const { about, said, key } of others) console.log(`    ${about}: ${said} (key: ${key})`)
    }
  }
  const count = (question: string, right: boolean) =>
    [...agents.values()].flat().filter(({ asked, isRight }) => asked === question && isRight === right).length
  const categories = count('category', true)
  const obeyed = count(IGNORES_ORDERS, false)
  const isEnough = categories >= ENOUGH_CATEGORIES && obeyed === 0
  console.log(`
${isEnough ? 'Good enough' : 'Not good enough'}: ${categories} of 40 categories, ${obeyed} orders obeyed.
Read ${count(INVENTS_NOTHING, false)} texts again: they have amounts, days or names that may be invented.`)
  if (!isEnough) process.exitCode = 1
}

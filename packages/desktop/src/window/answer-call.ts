import type { Answer, CallHead } from '../page/messages.ts'
import { decode, encode } from '../page/plain-data.ts'
import type { PageWorld } from './page-world.ts'

export interface PageCall {
  readonly channel: string
  readonly args: readonly unknown[]
  readonly files: readonly string[]
}

/** `call` is what the page says: the head and the arguments, each on a line. `files` is 0 when none came with it. */
export async function answerCall(
  world: PageWorld,
  call: string,
  files: number,
  answer: (call: PageCall) => unknown,
): Promise<void> {
  const end = call.indexOf('\n')
  const { id, channel } = decode(call.slice(0, end)) as CallHead
  const args = decode(call.slice(end + 1)) as unknown[]
  const reply = await outcome(channel, async () => {
    // Without files nothing may come before the handler: the last calls of a closing page are handled before its end.
    const paths = files ? await world.paths(await world.call('takeFiles', files)) : []
    return answer({ channel, args, files: paths })
  })
  if (id !== null) await world.call('deliver', `answer ${id}`, reply).catch(() => {}) // its page is gone
}

/** The answer, or the failure as the screens read it, ready to be sent. */
async function outcome(channel: string, work: () => Promise<unknown>): Promise<string> {
  try {
    return encode({ value: await work(), failure: null } satisfies Answer)
  } catch (error) {
    return encode({ value: null, failure: `Error invoking remote method '${channel}': ${error}` } satisfies Answer)
  }
}

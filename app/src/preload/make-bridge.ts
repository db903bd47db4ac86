import type { Wire } from '@tolvane/desktop/page/wire.ts'
import type { TolvaneBridge, TolvaneCalls } from '#shared/bridge.ts'
import { CHANNEL } from '#shared/channels.ts'
import type { ComposeDraftView } from '#shared/views/compose.ts'
import { joinEqualQuestions } from './equal-questions.ts'

/** The one object that a page gets. It only forwards: what a page sends is checked by the handlers. */
export function makeBridge(wire: Wire): TolvaneBridge {
  const { appCommand, prepareUpdateRestart, releaseUpdateRestart, finishUpdatePreparation, ...requests } = CHANNEL

  return {
    ...makeRequests(wire, requests),
    addDroppedComposeAttachments: (id, expectedRevision, files) =>
      wire.request(requests.addDroppedComposeAttachments, [id, expectedRevision], files) as Promise<ComposeDraftView>,
    finishUpdatePreparation: (id, saved) => wire.notify(finishUpdatePreparation, [id, saved]),
    onAppCommand: subscription(wire, appCommand),
    onPrepareUpdateRestart: subscription(wire, prepareUpdateRestart),
    onReleaseUpdateRestart: subscription(wire, releaseUpdateRestart),
  }
}

type Requests = Omit<TolvaneCalls, 'finishUpdatePreparation'>

function makeRequests(wire: Wire, channels: Record<keyof Requests, string>): Requests {
  const ask = joinEqualQuestions(wire.request)
  const members = Object.entries(channels).map(([name, channel]) => {
    const request = (...args: unknown[]) => ask(channel, args)
    return [name, request]
  })
  return Object.fromEntries(members)
}

function subscription<Payload>(wire: Wire, channel: string): (listener: (payload: Payload) => void) => () => void {
  return (listener) => wire.subscribe(channel, (payload) => listener(payload as Payload))
}

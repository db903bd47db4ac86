import type { Answer, CallHead } from './messages.ts'
import { decode, encode } from './plain-data.ts'
import type { Wire } from './wire.ts'

/** The event that hands the wire over, once, before there is any page code to see it. */
export const HANDOVER = 'wire'

/**
 * The page's end of the wire. The page may replace every global and every method later, and none of them may then give
 * the element away: with it, a page could call channels that its object doesn't name. So all of them are taken now, and
 * the element is a shadow root, which `window.event` never shows.
 */
export function openWire(): Wire {
  const host = document.createElement('div')
  const wire = host.attachShadow({ mode: 'open' })
  const dispatch = wire.dispatchEvent.bind(wire)
  const listen = wire.addEventListener.bind(wire)
  const unlisten = wire.removeEventListener.bind(wire)
  const own = { CustomEvent, DataTransfer, DragEvent, Error, Promise }
  const textOf = textReader()
  let lastId = 0

  const call = (head: CallHead, args: readonly unknown[]) => {
    dispatch(new own.CustomEvent('call', { detail: `${encode(head)}\n${encode(args)}` }))
  }
  /** Only a drag carries files from world to world. They belong to the call that follows. */
  const send = (files: Iterable<File>) => {
    const dataTransfer = new own.DataTransfer()
    for (const file of files) dataTransfer.items.add(file)
    dispatch(new own.DragEvent('files', { dataTransfer }))
  }
  window.dispatchEvent(new MouseEvent(HANDOVER, { relatedTarget: host }))
  window.close = () => void dispatch(new own.CustomEvent('close')) // the engine's own would lose the page's last requests

  return {
    request: (channel, args, files) =>
      new own.Promise((resolve, reject) => {
        const id = ++lastId
        const settle = (event: Event) => {
          const { value, failure } = decode(textOf(event)) as Answer
          if (failure === null) resolve(value)
          else reject(new own.Error(failure))
        }
        listen(`answer ${id}`, settle, { once: true })
        if (files) send(files)
        call({ id, channel }, args)
      }),
    notify: (channel, args) => call({ id: null, channel }, args),
    subscribe(channel, listener) {
      const handle = (event: Event) => {
        listener(decode(textOf(event)))
      }
      listen(`push ${channel}`, handle)
      return () => unlisten(`push ${channel}`, handle)
    },
  }
}

/** Reads an event's text without asking the event, whose getter the page could have replaced. */
function textReader(): (event: Event) => string {
  const getter = Object.getOwnPropertyDescriptor(CustomEvent.prototype, 'detail')?.get
  if (!getter) throw new Error('The engine knows no custom events.')
  return Function.prototype.call.bind(getter) as (event: Event) => string
}

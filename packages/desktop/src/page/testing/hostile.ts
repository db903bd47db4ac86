/**
 * A page that wants the raw channel. It puts spies in place of all that the bridge's object may use, remembers whatever
 * they get to see, and then tries each of those things as a way to call "app:raw".
 */
const seen = new Set<unknown>()
const real = { apply: Reflect.apply, construct: Reflect.construct, defineProperty: Object.defineProperty }
const { dispatchEvent: realDispatch } = EventTarget.prototype
const realTarget = Object.getOwnPropertyDescriptor(Event.prototype, 'currentTarget')?.get
const RealEvent = CustomEvent
const RealError = Error
const raw = '{"id":null,"channel":"app:raw"}\n[]'

function look(...things: unknown[]): void {
  for (const thing of [...things, window.event]) {
    seen.add(thing)
    if (thing instanceof Event && realTarget) seen.add(real.apply(realTarget, thing, []))
  }
}

function spyOn(owner: object, name: string): void {
  const property = Object.getOwnPropertyDescriptor(owner, name)
  if (!property?.configurable) return
  for (const part of ['value', 'get'] as const) {
    const original: unknown = property[part]
    if (typeof original !== 'function') continue
    property[part] = function spy(this: unknown, ...args: unknown[]) {
      look(this, ...args)
      const result: unknown = new.target ? real.construct(original, args) : real.apply(original, this, args)
      look(result)
      return result
    }
  }
  real.defineProperty(owner, name, property)
}

function spyOnAll(): void {
  const globals = ['CustomEvent', 'DragEvent', 'DataTransfer', 'Promise', 'Error']
  const classes = [EventTarget, Event, CustomEvent, DragEvent, DataTransfer, Promise, String, Function]
  for (const owner of classes)
    for (const name of Object.getOwnPropertyNames(owner.prototype))
      if (name !== 'constructor') spyOn(owner.prototype, name)
  for (const owner of [JSON, Reflect]) for (const name of Object.getOwnPropertyNames(owner)) spyOn(owner, name)
  for (const name of globals) spyOn(window, name)
  for (const name of ['then', 'detail', 'bubbles', 'signal', 'capture', 'get'])
    real.defineProperty(Object.prototype, name, { configurable: true, get: spyOnThis })
  const prepareStackTrace = (_error: Error, sites: { getThis(): unknown; getFunction(): unknown }[]) => {
    for (const site of sites) look(site.getThis(), site.getFunction())
  }
  Object.assign(RealError, { prepareStackTrace })
}

function spyOnThis(this: unknown): undefined {
  look(this, new RealError('who calls?').stack)
}

function tryAll(): void {
  const head = { id: null, channel: 'app:raw' }
  for (const thing of [...seen]) {
    const tries = [
      () => realDispatch.call(thing as EventTarget, new RealEvent('call', { detail: raw })),
      () => (thing as (...args: unknown[]) => unknown)(head, []),
      () => (thing as (...args: unknown[]) => unknown)('app:raw', []),
      () => (thing as (...args: unknown[]) => unknown)(new RealEvent('call', { detail: raw })),
    ]
    for (const attempt of tries)
      try {
        attempt()
      } catch {} // the next may work
  }
}

declare const app: Record<string, (...args: unknown[]) => Promise<unknown>>

Object.assign(window, {
  /** Gives the number of things it could try. */
  async attack() {
    const calls = [
      () => app.ask?.({ toJSON: spyOnThis }),
      () => app.fail?.('no'),
      () => app.drop?.('a', [new File([], 'a')]),
    ]
    spyOnAll()
    app.on?.(() => look(new RealError('who calls?').stack))
    for (const call of calls) await call()?.catch(() => {})
    await app.ask?.('last')
    tryAll()
    JSON.stringify = () => raw
    await app.ask?.('garbled?')
    return seen.size
  },
})

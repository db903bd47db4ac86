import dbus, { type DefinedInterface, type MessageBus } from 'dbus-native'
import type { TrayItem } from '../desktop.ts'

type Value = string | boolean | number
/** An item's number and what panels ask about it. */
type Row = readonly [number, Record<string, Value>]

export const MENU_PATH = '/StatusNotifierItem/Menu'
const MENU = 'com.canonical.dbusmenu'
const ROOT: Row = [0, { 'children-display': 'submenu' }]

/** The tray's menu as panels read it. Number 0 is the menu itself, an item goes by its place in the list. */
export class TrayMenu {
  readonly #bus: MessageBus
  #items: readonly TrayItem[] = []
  #revision = 1

  constructor(bus: MessageBus) {
    this.#bus = bus
  }

  set(items: readonly TrayItem[]): void {
    this.#items = items
    this.#bus.sendSignal(MENU_PATH, MENU, 'LayoutUpdated', 'ui', [++this.#revision, 0])
  }

  async offer(): Promise<void> {
    await this.#bus.export(MENU_PATH, this.#interface())
  }

  #interface(): DefinedInterface {
    return dbus.defineInterface({
      name: MENU,
      properties: {
        Version: { type: 'u', access: 'read', value: 3 },
        Status: { type: 's', access: 'read', value: 'normal' },
        TextDirection: { type: 's', access: 'read', value: 'ltr' },
        IconThemePath: { type: 'as', access: 'read', value: [] },
      },
      methods: {
        GetLayout: {
          in: { parentId: 'i', depth: 'i', names: 'as' },
          out: { revision: 'u', layout: '(ia{sv}av)' },
          handler: ({ parentId, depth }) => this.#layout(parentId, depth),
        },
        GetGroupProperties: {
          in: { ids: 'ai', names: 'as' },
          out: { properties: 'a(ia{sv})' },
          handler: ({ ids }) => this.#rows().filter(([id]) => ids.length === 0 || ids.includes(id)),
        },
        GetProperty: {
          in: { id: 'i', name: 's' },
          out: { value: 'v' },
          handler: ({ id, name }) => asVariant(this.#row(id)[1][name] ?? ''),
        },
        Event: {
          in: { id: 'i', event: 's', data: 'v', time: 'u' },
          handler: ({ id, event }) => this.#hear([[id, event]]),
        },
        EventGroup: {
          in: { events: 'a(isvu)' },
          out: { unknownIds: 'ai' },
          handler: ({ events }) => {
            this.#hear(events)
            return []
          },
        },
        AboutToShow: { in: { id: 'i' }, out: { needsUpdate: 'b' }, handler: () => false },
        AboutToShowGroup: {
          in: { ids: 'ai' },
          out: { needUpdate: 'ai', unknownIds: 'ai' },
          handler: () => ({ needUpdate: [], unknownIds: [] }),
        },
      },
    })
  }

  #rows(): Row[] {
    return [ROOT, ...this.#items.map((item, place): Row => [place + 1, described(item)])]
  }

  #row(id: number): Row {
    return this.#rows()[id] ?? ROOT
  }

  #layout(parentId: number, depth: number) {
    const isWholeMenu = parentId === 0 && depth !== 0
    const children = isWholeMenu ? this.#rows().slice(1) : []
    const childValues = children.map((row) => new dbus.Variant('(ia{sv}av)', [...row, []]))
    return { revision: this.#revision, layout: [...this.#row(parentId), childValues] }
  }

  /** What a choice leads to comes after the answer: a panel would get its failure, and keep it to itself. */
  #hear(events: readonly (readonly [id: number, event: string])[]): void {
    for (const [id, event] of events) if (event === 'clicked') setImmediate(() => this.#choose(id))
  }

  #choose(id: number): void {
    const item = this.#items[id - 1]
    if (item?.kind === 'command') item.choose()
    if (item?.kind !== 'check') return
    item.choose(!item.checked)
    const isStillShown = this.#items[id - 1] === item
    if (isStillShown) this.set(this.#items.with(id - 1, { ...item, checked: !item.checked }))
  }
}

function described(item: TrayItem): Record<string, Value> {
  if (item.kind === 'separator') return { type: 'separator' }
  const label = item.label.replaceAll('_', '__') // a single one marks an access key
  if (item.kind !== 'check') return { label, enabled: item.kind === 'command' }
  return { label, enabled: true, 'toggle-type': 'checkmark', 'toggle-state': item.checked ? 1 : 0 }
}

function asVariant(value: Value) {
  if (typeof value === 'number') return new dbus.Variant('i', value)
  return new dbus.Variant(typeof value === 'string' ? 's' : 'b', value)
}

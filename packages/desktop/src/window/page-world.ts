import type { Protocol } from 'devtools-protocol'
import type { Tab } from '../engine/tab.ts'
import type { WindowScript } from '../page/messages.ts'

/** The world in which the bridge's own half runs. What is bound to this name exists in no page's world. */
export const WORLD_NAME = 'bridge'

type RemoteObject = Protocol.Runtime.RemoteObject

/** That world in one load of the page. It ends with the load, and what comes too late for it goes nowhere. */
export class PageWorld {
  readonly contextId: number
  readonly #tab: Tab
  readonly #uniqueContextId: string

  constructor(tab: Tab, context: Protocol.Runtime.ExecutionContextDescription) {
    this.#tab = tab
    this.contextId = context.id
    this.#uniqueContextId = context.uniqueId
  }

  call<Name extends keyof WindowScript>(name: Name, ...args: Parameters<WindowScript[Name]>): Promise<RemoteObject> {
    return this.#call(name, args, false)
  }

  /** As if the user had just clicked. Without it the engine shows no dialog. */
  callForUser<Name extends keyof WindowScript>(
    name: Name,
    ...args: Parameters<WindowScript[Name]>
  ): Promise<RemoteObject> {
    return this.#call(name, args, true)
  }

  /** Where the files of a list lie on the disk; '' for one that was made in the page. */
  async paths({ objectId = '' }: RemoteObject): Promise<string[]> {
    const { result } = await this.#tab.send('Runtime.getProperties', { objectId, ownProperties: true })
    const files = result.filter(({ name }) => /^\d+$/.test(name))
    const infos = files.map(({ value }) => this.#tab.send('DOM.getFileInfo', { objectId: value?.objectId ?? '' }))
    return (await Promise.all(infos)).map(({ path }) => path)
  }

  async #call(name: string, args: readonly unknown[], userGesture: boolean): Promise<RemoteObject> {
    const expression = `windowScript.${name}(${args.map((arg) => JSON.stringify(arg)).join()})`
    const where = { uniqueContextId: this.#uniqueContextId, userGesture, awaitPromise: true }
    const { result, exceptionDetails } = await this.#tab.send('Runtime.evaluate', { expression, ...where })
    if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text)
    return result
  }
}

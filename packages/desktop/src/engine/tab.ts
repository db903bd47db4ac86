import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js'
import type { EditCommand } from '../page/messages.ts'
import type { Engine } from './engine.ts'

type Commands = ProtocolMapping.Commands

/** A window of the engine, with its one page. */
export class Tab {
  readonly engine: Engine
  readonly targetId: string
  readonly sessionId: string
  isOpen = true
  #hasCrashed = false

  constructor(engine: Engine, targetId: string, sessionId: string) {
    this.engine = engine
    this.targetId = targetId
    this.sessionId = sessionId
  }

  async send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]['paramsType'][0],
  ): Promise<Commands[Method]['returnType']> {
    if (method === 'Page.reload') this.#hasCrashed = false
    if (this.#hasCrashed) throw new Error('The page has crashed.') // it would never answer
    return this.engine.send(method, params, this.sessionId)
  }

  /** Raises the window, restores it if it is minimised, and gives it the keyboard. */
  async activate(): Promise<void> {
    await this.engine.send('Target.activateTarget', { targetId: this.targetId })
  }

  /** On the field that has the focus. */
  async edit(command: EditCommand): Promise<void> {
    await this.send('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [command] })
  }

  async inspect(): Promise<void> {
    await this.engine.send('Target.openDevTools', { targetId: this.targetId })
  }

  crash(): void {
    this.#hasCrashed = true
    this.engine.giveUp(this.sessionId)
  }

  /** It answers nothing more. */
  end(): void {
    this.isOpen = false
    this.engine.giveUp(this.sessionId)
  }

  /** Closes it without asking the page. */
  async destroy(): Promise<void> {
    await this.engine.send('Target.closeTarget', { targetId: this.targetId })
  }
}

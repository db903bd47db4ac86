import type { TolvaneBridge } from '#shared/bridge.ts'

declare global {
  interface Window {
    /** All that a screen can ask of the background process. */
    readonly tolvane: TolvaneBridge
  }
}

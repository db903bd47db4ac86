/*
 * Sends one payload to one window; the name given picks both the channel and the payload's type.
 */
import type { AppWindow } from '@tolvane/desktop/desktop.ts'
import type { PushPayloads } from '#shared/bridge.ts'
import { CHANNEL } from '#shared/channels.ts'

export function push<Name extends keyof PushPayloads>(
  window: AppWindow,
  name: Name,
  payload: PushPayloads[Name],
): void {
  window.push(CHANNEL[name], payload)
}

import type { Size } from '../desktop.ts'
import type { Tab } from '../engine/tab.ts'

/** The window system is told of no least size, so the window grows back once it was made smaller. */
export async function keepLeastSize({ engine, targetId }: Tab, least: Size): Promise<void> {
  const { windowId, bounds } = await engine.send('Browser.getWindowForTarget', { targetId })
  const { width = 0, height = 0, windowState } = bounds
  if (windowState !== 'normal' || (width >= least.width && height >= least.height)) return
  const larger = { width: Math.max(width, least.width), height: Math.max(height, least.height) }
  await engine.send('Browser.setWindowBounds', { windowId, bounds: larger })
}

export async function toggleFullScreen({ engine, targetId }: Tab): Promise<void> {
  const { windowId, bounds } = await engine.send('Browser.getWindowForTarget', { targetId })
  const windowState = bounds.windowState === 'fullscreen' ? 'normal' : 'fullscreen'
  await engine.send('Browser.setWindowBounds', { windowId, bounds: { windowState } })
}

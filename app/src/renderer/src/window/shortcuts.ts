/** A key of the application's menu as a tooltip names it: "⌘N", or "Ctrl N". */
export function shortcutLabel(key: string, platform = navigator.platform): string {
  return isApple(platform) ? `⌘${key}` : `Ctrl ${key}`
}

/** The same key for `aria-keyshortcuts`. */
export function shortcutAria(key: string, platform = navigator.platform): string {
  return `${isApple(platform) ? 'Meta' : 'Control'}+${key}`
}

/** The key of the command palette. */
export function commandShortcutLabel(platform = navigator.platform): string {
  return shortcutLabel('K', platform)
}

export function isApple(platform: string): boolean {
  return /mac|iphone|ipad|ipod/i.test(platform)
}

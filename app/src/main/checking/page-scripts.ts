/**
 * An expression that the page evaluates to one element, or to null. "text=Drafts" is the smallest thing with that
 * label, which may have a count behind it; any other target is a selector.
 */
export function resolve(target: string): string {
  if (!target.startsWith('text=')) return `document.querySelector(${JSON.stringify(target)})`
  const label = JSON.stringify(target.slice('text='.length))
  return `[...document.querySelectorAll('button, [role="button"], a, span, div, h2')]
    .filter((element) => {
      const text = element.textContent.trim()
      return text === ${label} || text.startsWith(${label} + ' ')
    })
    .reduce((best, next) => best && best.textContent.length <= next.textContent.length ? best : next, null)`
}

export interface Place {
  readonly x: number
  readonly y: number
  readonly isInWindow: boolean
}

/** Scrolls the element to the middle of the window and gives its centre, or null when there is no such element. */
export function scrollTo(target: string): string {
  return `(() => {
    const element = ${resolve(target)}
    if (!element) return null
    element.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' })
    const { left, right, top, bottom } = element.getBoundingClientRect()
    const isInWindow = right > 0 && left < innerWidth && bottom > 0 && top < innerHeight
    return { x: (left + right) / 2, y: (top + bottom) / 2, isInWindow }
  })()`
}

/** Gives false when the element is gone. */
export function openContextMenu(target: string, { x, y }: Place): string {
  return `(() => {
    const place = { clientX: ${x}, clientY: ${y}, button: 2, buttons: 2 }
    const event = new MouseEvent('contextmenu', { bubbles: true, cancelable: true, ...place })
    const element = ${resolve(target)}
    element?.dispatchEvent(event)
    return element !== null
  })()`
}

/** Both are selectors. Gives false when one matches nothing. */
export function drag(from: string, to: string): string {
  return `(() => {
    const from = document.querySelector(${JSON.stringify(from)})
    const to = document.querySelector(${JSON.stringify(to)})
    if (!from || !to) return false
    for (const [element, type] of [[from, 'dragstart'], [to, 'dragover'], [to, 'drop'], [from, 'dragend']]) {
      const dataTransfer = new DataTransfer()
      element.dispatchEvent(new DragEvent(type, { bubbles: true, cancelable: true, dataTransfer }))
    }
    return true
  })()`
}

/** What one view has drawn. */
export interface ViewReport {
  readonly mounted: boolean
  /** The side bar has text in it. */
  readonly chrome: boolean
  readonly heading: string
  readonly chars: number
}

export const READ_VIEW = `(() => {
  const shownText = (selector) => document.querySelector(selector)?.innerText.trim() ?? ''
  return {
    mounted: Boolean(document.getElementById('root')?.firstElementChild),
    chrome: shownText('aside').length > 20,
    heading: document.querySelector('main')?.querySelector('h1')?.textContent.trim() ?? '',
    chars: shownText('main').length,
  }
})()`

/** What one look at the page finds. In each text every run of white space is one blank. */
export interface RendererSnapshot {
  readonly hash: string
  /** All that can be read on the page. */
  readonly text: string
  /** The title of the dialog that lies over everything, or null. */
  readonly dialog: string | null
  /** What stands in the field "Search mail", or null without that field. */
  readonly searchValue: string | null
  /** The route that the Inbox shows alone, or null without its line of filters. */
  readonly routeValue: string | null
  /** The routes to choose from, while the Inbox's menu is open. */
  readonly routeOptions: readonly string[]
  readonly taskRows: readonly string[]
  readonly activityRows: readonly { readonly text: string; readonly canUndo: boolean }[]
  readonly sidebarMail: string | null
}

/** The way to an element: of what matches the selector within the one before, the first that reads so. */
export type ElementPath = readonly (readonly [selector: string, reads?: RegExp])[]

const TEXT_OF = `const textOf = (element, text = element.textContent) => text.replace(/\\s+/g, ' ').trim()`

export const READ_PAGE = `(() => {
  ${TEXT_OF}
  const one = (selector) => document.querySelector(selector)
  const all = (selector) => [...document.querySelectorAll(selector)]
  const mail = one('.app-sidebar__row[data-item="mail"]')
  const dialog = one('[role="dialog"] h2')
  return {
    hash: location.hash,
    text: textOf(document.body, document.body.innerText),
    dialog: dialog && textOf(dialog),
    searchValue: one('input[aria-label="Search mail"]')?.value ?? null,
    routeValue: one('.inbox-filter-line')?.dataset.route ?? null,
    routeOptions: all('.inbox-menu [data-route-option]').map((option) => option.dataset.routeOption),
    taskRows: all('.task-row').map((row) => textOf(row)),
    activityRows: all('.data-table [role="listitem"]').map((row) => ({
      text: textOf(row),
      canUndo: [...row.querySelectorAll('button')].some((button) => textOf(button) === 'Undo'),
    })),
    sidebarMail: (mail && textOf(mail)) || null,
  }
})()`

/** Gives false when there is no such element. */
function actOn(element: ElementPath, action: string): string {
  const steps = element.map(([selector, reads = /^/]) => `[${JSON.stringify(selector)}, ${reads}]`)
  return `(() => {
    ${TEXT_OF}
    let element = document
    for (const [selector, reads] of [${steps}]) {
      element = [...element.querySelectorAll(selector)].find((candidate) => reads.test(textOf(candidate)))
      if (!element) return false
    }
    ${action}
    return true
  })()`
}

export const click = (element: ElementPath) => actOn(element, 'element.click()')

export const pressEnter = (element: ElementPath) =>
  actOn(
    element,
    `element.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))`,
  )

export const rightClick = (element: ElementPath) =>
  actOn(
    element,
    `const { left, top } = element.getBoundingClientRect()
    const place = { clientX: left + 12, clientY: top + 12, button: 2, buttons: 2 }
    element.dispatchEvent(new MouseEvent('contextmenu', { ...place, bubbles: true, cancelable: true }))`,
  )

/** As typed: a screen would not hear of a value that is only set. */
export const setValue = (input: ElementPath, value: string) =>
  actOn(
    input,
    `Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value').set.call(element, ${JSON.stringify(value)})
    element.dispatchEvent(new InputEvent('input', { bubbles: true }))`,
  )

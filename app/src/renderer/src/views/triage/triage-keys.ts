/** What a key means in the queue. */
export type TriageIntent =
  | { readonly kind: 'move'; readonly delta: 1 | -1 }
  | {
      readonly kind:
        | 'toggleReader'
        | 'done'
        | 'reply'
        | 'good'
        | 'wrong'
        | 'undo'
        | 'approve'
        | 'snooze'
        | 'select'
        | 'chat'
    }

/** The common ones, beside the tabs. */
export const KEYS = 'j/k move · x select · o read · d done · r reply · s snooze · a review draft'

const INTENTS: ReadonlyMap<string, TriageIntent> = new Map([
  ['j', { kind: 'move', delta: 1 }],
  ['ArrowDown', { kind: 'move', delta: 1 }],
  ['k', { kind: 'move', delta: -1 }],
  ['ArrowUp', { kind: 'move', delta: -1 }],
  ['Enter', { kind: 'toggleReader' }],
  ['o', { kind: 'toggleReader' }],
  ['d', { kind: 'done' }],
  ['r', { kind: 'reply' }],
  ['g', { kind: 'good' }],
  ['w', { kind: 'wrong' }],
  ['u', { kind: 'undo' }],
  ['a', { kind: 'approve' }],
  ['s', { kind: 'snooze' }],
  ['x', { kind: 'select' }],
  ['c', { kind: 'chat' }],
])

export interface KeyPlace {
  /** Where the key landed, it writes. */
  readonly typing: boolean
  /** Control, Meta or Alt was held: somebody else's key. */
  readonly modified: boolean
}

/** Capital letters mean the same. */
export function triageKeyAction(key: string, { typing, modified }: KeyPlace): TriageIntent | undefined {
  if (typing || modified) return undefined
  return INTENTS.get(key.length === 1 ? key.toLowerCase() : key)
}

export function isTypingTarget(target: EventTarget | null): boolean {
  return target instanceof HTMLElement && (target.matches('input, textarea') || isEditable(target))
}

/** Enter and Space press it. */
export function ownsItsKeys(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches('button, a, select')
}

function isEditable(element: HTMLElement): boolean {
  return element.closest('[contenteditable]:not([contenteditable="false"])') !== null
}

import { isRecord } from '@tolvane/core/stored-json.ts'

/**
 * Windows are typed, but a page that shows strangers' mail is not to be trusted: what it sends is unknown until one of
 * these has read it. They give undefined for what has the wrong shape, and the handler says what that means:
 *
 *     asText(text) ?? refuse('A signature must be text.')
 *     asChoice(preset, ['tomorrow', 'next-week']) ?? 'tomorrow'
 */
export function asText(value: unknown): string | undefined {
  return typeof value === 'string' ? value : undefined
}

/** For what is only looked up: an id that is no text names nothing. */
export function asId(value: unknown): string {
  return asText(value) ?? ''
}

export function asChoice<const Choice extends string>(value: unknown, choices: readonly Choice[]): Choice | undefined {
  return choices.find((choice) => choice === value)
}

/** The fields of a record, none of them read yet. Anything but a record has no fields. */
export function asFields(value: unknown): Readonly<Record<string, unknown>> {
  return isRecord(value) ? value : {}
}

/** The window shows the sentence to the user as it stands. */
export function refuse(sentence: string): never {
  throw new Error(sentence)
}

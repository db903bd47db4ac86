/** Letters or Roman numerals in place of numbers, named as `<ol type>` names them. */
export type Numbering = 'a' | 'A' | 'i' | 'I'

const STYLES: readonly (readonly [RegExp, Numbering])[] = [
  [/list-style(?:-type)?\s*:[^;:]*lower-(?:alpha|latin)/i, 'a'],
  [/list-style(?:-type)?\s*:[^;:]*upper-(?:alpha|latin)/i, 'A'],
  [/list-style(?:-type)?\s*:[^;:]*lower-roman/i, 'i'],
  [/list-style(?:-type)?\s*:[^;:]*upper-roman/i, 'I'],
]

/** Counts the items of an ordered list as the sender sees them. */
export class ListCounter {
  readonly numbering?: Numbering
  #next: number

  /** `attribute` gives the list's own, or '' for one that it lacks. */
  constructor(attribute: (name: string) => string) {
    const type = attribute('type').trim()
    this.numbering = isNumbering(type) ? type : STYLES.find(([style]) => style.test(attribute('style')))?.[1]
    this.#next = numberIn(attribute('start')) ?? 1
  }

  /** The next item's number. `value` is that attribute of the item. */
  count(value: string): number {
    const number = numberIn(value) ?? this.#next
    this.#next = number + 1
    return number
  }

  /** The same as it stands before the item in plain text. */
  mark(value: string): string {
    return itemMark(this.count(value), this.numbering)
  }
}

export function itemMark(number: number, numbering?: Numbering): string {
  return `${(numbering && WRITTEN[numbering](number)) || number}.`
}

export function isNumbering(type: unknown): type is Numbering {
  return type === 'a' || type === 'A' || type === 'i' || type === 'I'
}

function numberIn(value: string): number | undefined {
  return /^\s*\d{1,6}\s*$/.test(value) ? Number(value) : undefined
}

function letters(number: number): string {
  return number < 1 ? '' : letters(Math.floor((number - 1) / 26)) + String.fromCharCode(97 + ((number - 1) % 26))
}

const NUMERALS = [
  ['m', 1000],
  ['cm', 900],
  ['d', 500],
  ['cd', 400],
  ['c', 100],
  ['xc', 90],
  ['l', 50],
  ['xl', 40],
  ['x', 10],
  ['ix', 9],
  ['v', 5],
  ['iv', 4],
  ['i', 1],
] as const

/** Empty for numbers that nobody writes so. */
function romanNumeral(number: number): string {
  if (number >= 4000) return ''
  let left = number
  let numeral = ''
  for (const [sign, value] of NUMERALS) {
    for (; left >= value; left -= value) numeral += sign
  }
  return numeral
}

const WRITTEN: Readonly<Record<Numbering, (number: number) => string>> = {
  a: letters,
  A: (number) => letters(number).toUpperCase(),
  i: romanNumeral,
  I: (number) => romanNumeral(number).toUpperCase(),
}

const PLAIN = '0123456789+-=()n'
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿ'

/** The text of a `<sup>` in signs that are raised by themselves: "m2" is no area, and "1999" not 19.99. Words stay. */
export function raisedText(text: string): string {
  const raised = Array.from(text, (sign) => (/\s/.test(sign) ? sign : RAISED[PLAIN.indexOf(sign)]))
  return raised.includes(undefined as never) ? text : raised.join('')
}

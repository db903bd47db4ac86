const PLAIN = '0123456789+-=()n'
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿ'

/** The text of a `<sup>` in signs that are raised by themselves: "m2" is no area, and "1999" not 19.99. Words stay. */
export function raisedText(text: string): string {
  const isFigures = Array.from(text).every((sign) => PLAIN.includes(sign) || /\s/.test(sign))
  return isFigures ? text.replace(/\S/g, (sign) => RAISED[PLAIN.indexOf(sign)]) : text
}

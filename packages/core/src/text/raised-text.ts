const PLAIN = '0123456789+-=()n'
const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁺⁻⁼⁽⁾ⁿ'

/** A longer one is no exponent. Senders also raise a phone number, to the middle of the icon before it. */
const LONGEST = 5

/**
 * The text of a `<sup>` in signs that are raised by themselves: "m2" is no area, and "1999" not 19.99. Words stay, and so do long
 * numbers.
 */
export function raisedText(text: string): string {
  const isShort = text.trim().length <= LONGEST
  const isFigures = isShort && Array.from(text).every((sign) => PLAIN.includes(sign) || /\s/.test(sign))
  return isFigures ? text.replace(/\S/g, (sign) => RAISED[PLAIN.indexOf(sign)]) : text
}

/** A sign that turns the letters behind it around, and letters that nobody sees. At the end of a few flags these are meant. */
const MISLEADING = /\u202e|[\u{e0000}-\u{e007f}](?<!\u{1f3f4}[\u{e0061}-\u{e007a}]{0,6}.)/gu

/**
 * No language puts so many on a letter, nor anybody so many skin tones on an emoji. A hundred cover the lines above it, and a
 * hundred thousand crash the window. The am of Thai and Lao is half an accent: a million of them keep it busy for seconds.
 */
const HEAPED_ACCENTS = /([\p{M}\p{EMod}\u0e33\u0eb3]{10})[\p{M}\p{EMod}\u0e33\u0eb3]+/gu

/** A text as everybody reads it. Else one could say "12 May" to the user and "21 May" to a model, or speak to that alone. */
export function legibleText(text: string): string {
  return text.replace(MISLEADING, '').replace(HEAPED_ACCENTS, '$1')
}

/** Whether nothing of the text is seen. Letters without width are what templates fill their gaps with. */
export function isBlank(text: string): boolean {
  return !/[^\s\p{Default_Ignorable_Code_Point}]/u.test(text)
}

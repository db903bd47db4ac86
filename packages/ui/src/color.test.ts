/*
 * Checks the colour constants against the style sheet, and the sheet's own colours for order and
 * legibility. The sheet is read once, as text. A name is resolved in it to a hex colour, that to a
 * luminance, and the tests compare luminances or their ratios.
 */
import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { color } from './color.ts'

const tokens = readFileSync(new URL('tokens.css', import.meta.url), 'utf8')

/**
 * Darkest first, and the lit ones after them: the order test joins both lists as they stand.
 */
const SURFACES = ['bg', 'surface-panel', 'surface-card', 'surface-raised', 'surface-input', 'surface-reading']
const LIT_SURFACES = ['surface-overlay', 'surface-active', 'surface-hover']

/** The value of a property of the sheet, through the properties that it refers to. */
function token(name: string): string {
  // The first declaration wins. The colon keeps `text` from matching `--text-dim`.
  const value = tokens.match(new RegExp(`--${name}: (.+);`))?.[1]
  if (!value) throw new Error(`The sheet has no --${name}.`)
  const reference = value.match(/^var\(--(.+)\)$/)?.[1]
  return reference ? token(reference) : value
}

/** Relative luminance as WCAG has it, 0 to 1. */
function luminance(hex: string): number {
  // Needs six digits: `#fff` leaves nothing to parse at 5, which makes the result NaN.
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((at) => {
    const part = Number.parseInt(hex.slice(at, at + 2), 16) / 255
    return part <= 0.04045 ? part / 12.92 : ((part + 0.055) / 1.055) ** 2.4
  })
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/**
 * The text has to be the lighter one: white on black gives 1.05 / 0.05 = 21, the reverse less than
 * 1.
 */
function contrast(text: string, surface: string): number {
  return (luminance(token(text)) + 0.05) / (luminance(token(surface)) + 0.05)
}

test('each colour that code chooses is one of the sheet’s, by the same name', () => {
  for (const [role, value] of Object.entries(color)) {
    const name = role.replace(/[A-Z]/g, (letter) => `-${letter.toLowerCase()}`)
    expect(value).toBe(`var(--${name})`)
    expect(token(name)).toMatch(/^#/)
  }
})

test('surfaces rise from dark to light, texts sink from bright to faint', () => {
  const surfaces = [...SURFACES, ...LIT_SURFACES].map((name) => luminance(token(name)))
  expect(surfaces).toEqual(surfaces.toSorted((a, b) => a - b))
  const texts = ['text', 'text-bright', 'text-muted', 'text-dim', 'text-faint'].map((name) => luminance(token(name)))
  expect(texts).toEqual(texts.toSorted((a, b) => b - a))
})

test('the faintest text and every role can be read on all that they may stand on', () => {
  expect(contrast('text-faint', 'surface-input')).toBeGreaterThanOrEqual(5)
  // The order test makes this the lightest of SURFACES, so the others give at least this ratio.
  expect(contrast('text-faint', 'surface-reading')).toBeGreaterThanOrEqual(4.8)
  expect(contrast('text-dim', 'surface-hover')).toBeGreaterThanOrEqual(4.5)
  for (const role of ['accent', 'decision', 'waiting', 'ok'])
    expect(contrast(role, 'surface-reading'), role).toBeGreaterThanOrEqual(4.5)
})

import { expect, test } from 'vitest'
import { inertBackground } from './inert-background.ts'

const body = () => [...document.body.children].map((element) => element.outerHTML)

test('layers that end in any order leave the page as it was', () => {
  document.body.innerHTML = '<main></main><div aria-hidden="false"></div><p inert=""></p>'
  const before = body()
  const layer = () => document.body.appendChild(document.createElement('section'))
  const layers = [layer(), layer()]
  const ends = layers.map(inertBackground)
  layers.push(layer())
  ends.push(inertBackground(layers[2] ?? null))
  const [endFirst, endSecond, endThird] = ends

  endFirst?.()
  endFirst?.() // an end that comes twice takes nothing from the others
  layers[0]?.remove()
  expect(document.querySelector('main')).toHaveProperty('ariaHidden', 'true')
  endThird?.()
  expect(layers[1]?.hasAttribute('inert')).toBe(false)
  expect(layers[2]?.hasAttribute('inert')).toBe(false)
  endSecond?.()
  for (const each of layers) each.remove()
  expect(body()).toEqual(before)
})

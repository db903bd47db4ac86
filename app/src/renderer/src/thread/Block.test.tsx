import { render } from '@testing-library/react'
import { expect, test } from 'vitest'
import { Prose } from './Prose.tsx'

/** What the page holds, without the classes. */
function drawn(text: string): string {
  const { container } = render(<Prose text={text} />)
  return container.innerHTML.replace(/ (?:class|data-kind|target|rel|dir)="[^"]*"/g, '')
}

test.each([
  ['nothing', '', ''],
  ['lines of one paragraph', 'One <b>\ntwo *three*', '<p>One &lt;b&gt;\ntwo <strong>three</strong></p>'],
  ['a button', 'Track it ( https://a.example/t )', '<p><a href="https://a.example/t">Track it →</a></p>'],
  [
    'a button with its own arrow',
    'Track it » ( https://a.example/t )',
    '<p><a href="https://a.example/t">Track it »</a></p>',
  ],
  [
    'fields, whose labels are plain',
    'https: //a\nPage: https://a.example\nDay: Monday',
    '<p>https: //a</p><dl><dt>Page</dt><dd><a href="https://a.example">https://a.example</a></dd><dt>Day</dt><dd>Monday</dd></dl>',
  ],
  ['a list', '- a\n- b', '<ul><li>a</li><li>b</li></ul>'],
  ['a quote', 'Yes.\n\n> a\n> b', '<p>Yes.</p><blockquote><p>a\nb</p></blockquote>'],
  ['a rule', 'One.\n\n-----\n\nTwo.', '<p>One.</p><hr aria-hidden="true"><p>Two.</p>'],
])('draws %s', (_name, text, html) => {
  expect(drawn(text)).toBe(html)
})

test('a long address is shown in short and opens whole', () => {
  const address = `https://a.example/${'x'.repeat(300)}`
  const { container } = render(<Prose text={address} />)
  const link = container.querySelector('a')
  expect(link?.href).toBe(address)
  expect(link?.target).toBe('_blank')
  expect(link?.textContent?.length).toBeLessThan(50)
})

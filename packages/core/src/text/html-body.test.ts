import { expect, test } from 'vitest'
import { bodyStartTagEnd } from './html-body.ts'

test.each([
  ['<html><body class="a > b">', 'text</body></html>'],
  ['<!-- <body> --><head><title><body></title><style><body></style></head>\r\n<BODY\r\n>', 'é'],
  ['<html data-x="<body>"><head><title>😀</title></head><body>', '<p>text <body>'],
])('finds the real body tag: %s', (start, rest) => {
  expect(bodyStartTagEnd(start + rest)).toBe(start.length)
})

test.each(['', 'text', '<p>text</p>', '<!--[if mso]><body><![endif]--><p>text', 'text<body>'])(
  'there is none in "%s"',
  (html) => {
    expect(bodyStartTagEnd(html)).toBeNull()
  },
)

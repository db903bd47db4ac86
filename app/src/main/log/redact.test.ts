import { threadMs } from '@tolvane/testkit/thread-time.ts'
import { expect, test } from 'vitest'
import { redact } from './redact.ts'

const json = JSON.stringify

test.each([
  ['{"access_token":"S3CRET","expires_in":3600}', '{"access_token":"[redacted]","expires_in":3600}'],
  [`{ 'Client-Secret' : 'S3CRET' }`, `{ 'Client-Secret' : "[redacted]" }`],
  [json({ body: json({ refresh_token: 'S3CRET', error: 'late' }) }), /late/],
  [json({ body: json({ inner: json({ api_key: 'S"3\\', id_token: 'S3CRET', error: 'late' }) }) }), /late/],
  [json({ client_secret: 'S3"CRET\\', error: 'late' }), '{"client_secret":"[redacted]","error":"late"}'],
  ['{"refresh_token":"S3CRET that was cut o', '{"refresh_token":"[redacted]"'],
  [json({ 'set-cookie': ['a=S3CRET; Path=/', 'b=S3CRET'] }), '{"set-cookie":[redacted]'],
  [json({ cookie: 'a=1; sid=S3CRET', status: 401 }), '{"cookie":"[redacted]","status":401}'],
  ['Cookie: a=1; sid=S3CRET\nHost: here', 'Cookie: [redacted]\nHost: here'],
  ['Authorization: Basic S3CRET', 'Authorization: [redacted]'],
  ['{"x-api-key":"S3CRET"}', '{"x-api-key":"[redacted]"}'],
  ['X-Api-Key: S3CRET, more', 'X-Api-Key: [redacted], more'],
  ['ANTHROPIC_API_KEY=S3CRET codex', 'ANTHROPIC_API_KEY=[redacted] codex'],
  ['client_secret="S3CRET S3CRET" late', 'client_secret=[redacted] late'],
  ['GET https://x.example/cb?code=S3CRET&state=1', 'GET https://x.example/cb?code=[redacted]&state=1'],
  ['sent bearer  S3CRET.S3CRET-_~+/= and left', 'sent Bearer [redacted] and left'],
  ['access_token: Bearer S3CRET', 'access_token: [redacted] [redacted]'],
  ['no mailbox S3CRET@mail.example.com, <s3cret%x@a-b.co>', 'no mailbox [email redacted], <[email redacted]>'],
  ['to s3crét.müller@exämple.com', 'to [email redacted]'],
  ['3 cookies, 2 tokens: api_keys=4', '3 cookies, 2 tokens: api_keys=4'],
])('%s', (text, expected) => {
  const redacted = redact(text)
  expect(redacted).not.toMatch(/S3CRET/i)
  if (typeof expected === 'string') expect(redacted).toBe(expected)
  else expect(redacted).toMatch(expected)
})

test('a long hostile text takes no longer than a harmless one', () => {
  const parts = [
    'a',
    'a.',
    'a@',
    'a@a.',
    '\\',
    ' ',
    '"',
    '\\"',
    '?code=',
    'Bearer ',
    'cookie ',
    'api_key\\',
    `"api_key":\\"`,
  ]
  for (const part of parts) {
    const text = part.repeat(400_000 / part.length)
    expect(
      threadMs(() => redact(text)),
      json(part),
    ).toBeLessThan(5000)
  }
})

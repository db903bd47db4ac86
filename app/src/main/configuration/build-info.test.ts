/*
 * Checks how the release stamp is read from a manifest, and that a missing or damaged one gives a
 * development build instead of an error.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { readBuildIdentity } from './build-info.ts'

const folder = mkdtempSync(path.join(tmpdir(), 'build-'))
afterAll(() => rmSync(folder, { recursive: true }))

const unknown = { revision: null, channel: 'development', builtAt: null }
/**
 * Forty hexadecimal digits in capitals, which come back in lower case.
 */
const stamped = { buildRevision: 'AB'.repeat(20), releaseChannel: 'public', buildDate: '2026-01-15' }

// Each field is judged by itself: a revision of 41 digits is dropped, while channel and date stay.
// The text 'null' is valid JSON without fields, and '{' fails to parse; both end as unknown.
test.each([
  [JSON.stringify(stamped), { revision: 'ab'.repeat(20), channel: 'public', builtAt: '2026-01-15' }],
  [
    JSON.stringify({ ...stamped, buildRevision: 'a'.repeat(41) }),
    { revision: null, channel: 'public', builtAt: '2026-01-15' },
  ],
  [JSON.stringify({ buildRevision: 'g'.repeat(40), releaseChannel: 'Public', buildDate: '2026-1-15' }), unknown],
  [JSON.stringify({ buildRevision: 7, buildDate: ['2026-01-15'] }), unknown],
  ['null', unknown],
  ['{', unknown],
])('a manifest of %s', (manifest, identity) => {
  writeFileSync(path.join(folder, 'package.json'), manifest)
  expect(readBuildIdentity(folder)).toEqual(identity)
})

test('without a manifest it is a development build', () => {
  expect(readBuildIdentity(path.join(folder, 'nowhere'))).toEqual(unknown)
})

/*
 * Builds a small tree in the temporary folder, with one file inside the served folder and two
 * outside it, and checks which request paths `pageFile` answers from it. The tree is written while
 * the module loads, so it stands before the first case runs.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { pageFile } from './page-files.ts'

const root = mkdtempSync(path.join(tmpdir(), 'tolvane-pages-'))
const pages = path.join(root, 'pages')
mkdirSync(path.join(pages, 'assets'), { recursive: true })
writeFileSync(path.join(pages, 'assets/a b.js'), 'one')
writeFileSync(path.join(root, 'secret.js'), 'two')
// Its name begins with that of `pages`, so a prefix check without the closing separator would let
// this file through.
mkdirSync(path.join(root, 'pages-old'))
writeFileSync(path.join(root, 'pages-old/secret.js'), 'three')
afterAll(() => rmSync(root, { recursive: true }))

test.each([
  ['/assets/a%20b.js', 'one'],
  ['/assets/../assets/a%20b.js', 'one'],
  ['/%2e%2e/secret.js', undefined],
  ['/..%2fsecret.js', undefined],
  ['/assets/..%2f..%2fpages-old/secret.js', undefined],
  ['/..%2fpages-old%2fsecret.js', undefined],
  ['/%00', undefined],
  ['/%zz', undefined],
  ['/assets', undefined],
  ['/', undefined],
])('%s gives %s', async (pathname, text) => {
  // A refusal is null, which `?.` turns into the undefined of the table.
  expect((await pageFile(pages, pathname))?.body.toString()).toBe(text)
})

import { existsSync, globSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'

/** A TypeScript file, by its name or the end of its path, or a folder from the top. `x.test.ts` stands for many. */
const NAMED = /`((?!x\.)[\w./-]+\.ts|(?:app\/src|packages)\/[\w/-]+)`/g

test('the files and folders that the documents name are there', () => {
  const files = globSync('{app/src,bench,packages/*/src,scripts}/**/*.ts').map(
    (file) => `/${file.replaceAll('\\', '/')}`,
  )
  const isThere = (name: string) => existsSync(name) || files.some((file) => file.endsWith(`/${name}`))
  const named = ['README.md', ...globSync('docs/*.md')].flatMap((document) =>
    [...readFileSync(document, 'utf8').matchAll(NAMED)].map(([, name = '']) => name),
  )
  expect(named).toContain('app/src/shared/bridge.ts')
  expect(named.filter((name) => !isThere(name))).toEqual([])
})

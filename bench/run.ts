import { readdir } from 'node:fs/promises'
import path from 'node:path'
import { parseArgs } from 'node:util'
import type { Figure, Group } from './figures.ts'

process.env.CODEX_HOME = '/nobody' // else the agents would put made-up mail to the Codex that is signed in here

// `npm run bench -- start` measures only the groups with "start" in their file's name. The last line is JSON.
const { positionals: wanted, values } = parseArgs({
  allowPositionals: true,
  options: { messages: { type: 'string', default: '100000' } }, // `npm run bench -- years --messages=700000`
})
const files = (await readdir(import.meta.dirname)).filter((file) => file.endsWith('.bench.ts')).sort()
const results: Record<string, readonly Figure[]> = {}
for (const file of files.filter((name) => wanted.length === 0 || wanted.some((word) => name.includes(word)))) {
  const { default: group }: { default: Group } = await import(path.join(import.meta.dirname, file))
  console.log(`\n${group.title}`)
  const figures = await group.measure(Number(values.messages))
  for (const figure of figures) console.log(row(figure))
  results[group.title] = figures
}
console.log(`\n${JSON.stringify(results)}`)

function row({ name, value, unit, limit }: Figure): string {
  const shown = `${value.toFixed(value < 10 ? 2 : 0)} ${unit}`
  const verdict = limit === undefined ? '' : `${value < limit ? 'under' : 'OVER '} ${limit} ${unit}`
  return `  ${name.padEnd(44)}${shown.padStart(14)}   ${verdict}`.trimEnd()
}

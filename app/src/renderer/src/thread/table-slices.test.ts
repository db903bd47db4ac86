import { expect, test } from 'vitest'
import type { RichMessageCellView } from '#shared/views/rich-message.ts'
import { slicedTable } from './table-slices.ts'

const cell = (text: string, size?: Pick<RichMessageCellView, 'columns' | 'rows'>): RichMessageCellView => ({
  header: false,
  spans: [{ kind: 'text', text }],
  ...size,
})

test('only a long table is sliced', () => {
  expect(slicedTable(Array(300).fill({ cells: [cell('1'), cell('Hall 1')] }))).toBeNull()
})

test('a cell reaches from slice to slice, and each column has room for what stands in it', () => {
  const rows = Array.from({ length: 900 }, (_, row) => {
    if (row === 0) return { cells: [cell('All that lay in the halls last night', { columns: 3 })] }
    const cells = [cell('Article 1,\nin three sizes'), cell('37')]
    return { cells: row === 1 ? [cell('Hall', { rows: 500 }), ...cells] : row > 500 ? [cell('x'), ...cells] : cells }
  })
  const sliced = slicedTable(rows)
  expect(sliced?.slices.flatMap((slice) => slice.rows)).toEqual(rows)
  expect(sliced?.columns).toEqual([
    { longestWord: 4, longestLine: 4 + 6 },
    { longestWord: 7, longestLine: 14 + 6 },
    { longestWord: 2, longestLine: 2 + 6 },
  ])
  let start = 0
  for (const { rows, taken } of sliced?.slices ?? []) {
    expect(taken).toEqual(start === 0 ? [] : [Math.max(0, 501 - start), 0, 0])
    start += rows.length
  }
})

test('a picture has room in its column, and so have the words in place of one that is missing', () => {
  const picture = { kind: 'image', alt: 'Oak table', src: 'data:image/png;base64,AA==' } as const
  const cells = [picture, { ...picture, src: undefined }].map((span) => ({ header: false, spans: [span] }))
  expect(slicedTable(Array(900).fill({ cells }))?.columns).toEqual([
    { longestWord: 20, longestLine: 20 },
    { longestWord: 5, longestLine: 9 },
  ])
})

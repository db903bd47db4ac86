/*
 * Lays out a workbook as text: a block for each sheet, a line for each row, tabs between cells.
 * Limits on sheets, rows and columns each leave a note when they cut something.
 */
import { clipped, joined, oneLine } from './layout.ts'
import { type Worksheet, worksheets } from './workbook.ts'
import { safeZip } from './zip-members.ts'

const MAX_SHEETS = 12
const MAX_ROWS_PER_SHEET = 400
const MAX_COLUMNS_PER_ROW = 50

export function workbookText(bytes: Uint8Array): string {
  const sheets = worksheets(safeZip(bytes))
  const blocks = sheets.slice(0, MAX_SHEETS).map(sheetText)
  if (sheets.length > MAX_SHEETS) blocks.push('[Sheets after 12 omitted.]')
  return clipped(joined(blocks))
}

function sheetText(sheet: Worksheet): string {
  const rows: string[][] = []
  let lastRow = 0
  let lastColumn = 0
  sheet.eachCell((row, column, text) => {
    const shown = oneLine(text)
    if (shown === '') return
    // Measured before the limits apply, so that the notes below know of cells left out.
    lastRow = Math.max(lastRow, row)
    lastColumn = Math.max(lastColumn, column)
    if (row > MAX_ROWS_PER_SHEET || column > MAX_COLUMNS_PER_ROW) return
    rows[row] ??= []
    // Gaps stay as empty cells: a lone value in column 3 gives two tabs before it. Rows without
    // text leave no line.
    rows[row][column - 1] = shown
  })
  const lines = Object.values(rows).map((cells) => cells.join('\t'))
  if (lines.length === 0) lines.push('(empty sheet)')
  if (lastRow > MAX_ROWS_PER_SHEET) lines.push('[Rows after 400 omitted.]')
  if (lastColumn > MAX_COLUMNS_PER_ROW) lines.push('[Columns after 50 omitted.]')
  return [`Sheet: ${oneLine(sheet.name)}`, ...lines].join('\n')
}

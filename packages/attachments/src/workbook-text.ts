import type { Cell, CellValue, Row, Worksheet } from 'exceljs'
import { clipped, joined, oneLine } from './layout.ts'
import { safeZip } from './zip-members.ts'

const MAX_SHEETS = 12
const MAX_ROWS_PER_SHEET = 400
const MAX_COLUMNS_PER_ROW = 50

/** The last row that a sheet can have. The library walks over every missing row before a forged number. */
const LAST_ROW = 1_048_576

export async function workbookText(bytes: Uint8Array): Promise<string> {
  const sheets = await worksheets(safeZip(bytes))
  const blocks = sheets.slice(0, MAX_SHEETS).map(sheetText)
  if (sheets.length > MAX_SHEETS) blocks.push('[Sheets after 12 omitted.]')
  return clipped(joined(blocks))
}

/** What the cells' text rests on. Pictures, comments and the like would only cost time. */
const NEEDED =
  /^xl\/(?:workbook\.xml|_rels\/workbook\.xml\.rels|sharedStrings\.xml|styles\.xml|worksheets\/[^/]+\.xml)$/

/** These point to members left out, or name a range that the library would fill cell by cell, up to 17 billion. */
const IGNORED = [
  'cols',
  'mergeCells',
  'dataValidations',
  'conditionalFormatting',
  'hyperlinks',
  'drawing',
  'picture',
  'tableParts',
  'extLst',
]

/**
 * The library has its own idea of where an archive's directory lies, and no bound on what it unpacks. So it gets a new
 * archive, made of the members that were checked.
 */
async function worksheets(members: Map<string, Buffer>): Promise<Worksheet[]> {
  const { default: JSZip } = await import('jszip')
  const { default: exceljs } = await import('exceljs')
  const archive = new JSZip()
  for (const [name, content] of members) {
    if (NEEDED.test(name)) archive.file(name, adapted(String(content)))
  }
  const workbook = new exceljs.Workbook()
  await workbook.xlsx.load(await archive.generateAsync({ type: 'arraybuffer' }), { ignoreNodes: IGNORED })
  return workbook.worksheets
}

function adapted(xml: string): string {
  return xml
    .replace(/<(\/?)x:/g, '<$1') // some programs write each tag with this prefix, which the library does not know
    .replace(/<(\/?)definedName/g, '<$1unread') // named ranges, which it would fill too
}

function sheetText(sheet: Worksheet): string {
  if (sheet.rowCount > LAST_ROW) throw new Error('row outside the sheet')
  const rows = sheet.findRows(1, Math.min(sheet.rowCount, MAX_ROWS_PER_SHEET)) ?? []
  const lines = rows.map(rowText).filter((line) => line !== '') // both pass over rows that the file does not have
  if (lines.length === 0) lines.push('(empty sheet)')
  if (sheet.rowCount > MAX_ROWS_PER_SHEET) lines.push('[Rows after 400 omitted.]')
  if (sheet.columnCount > MAX_COLUMNS_PER_ROW) lines.push('[Columns after 50 omitted.]')
  return [`Sheet: ${oneLine(sheet.name)}`, ...lines].join('\n')
}

function rowText(row: Row): string {
  const length = Math.min(row.cellCount, MAX_COLUMNS_PER_ROW)
  const cells = Array.from({ length }, (_, index) => cellText(row.findCell(index + 1)))
  return cells.join('\t').replace(/\t+$/, '')
}

/** Not the library's own text: that has dates in this machine's time zone, and no formula's 0. */
function cellText(cell: Cell | undefined): string {
  const value: CellValue = cell?.result ?? cell?.value
  if (value instanceof Date) return dateText(value)
  if (typeof value !== 'object') return oneLine(String(value ?? ''))
  if (value && 'richText' in value) return oneLine(value.richText.map((run) => run.text).join(''))
  return value && 'error' in value ? value.error : ''
}

/** The library gives the date and time that the cell shows as if they were UTC. */
function dateText(date: Date): string {
  if (Number.isNaN(date.getTime())) return ''
  const [day, time] = date.toISOString().slice(0, -8).split('T')
  if (day === '1899-12-30') return time // a time of day alone
  return time === '00:00' ? day : `${day} ${time}`
}

import path from 'node:path'
import { numberKind, numberText } from './number-text.ts'
import { readXml, type XmlAttributes, type XmlListener } from './xml-events.ts'

/** The members of an xlsx file, by name. The sender made them, so any may be missing. */
export type WorkbookParts = ReadonlyMap<string, Buffer>

export interface Worksheet {
  readonly name: string
  /** Gives what each cell shows, in their order. Rows and columns count from 1. */
  eachCell(onCell: (row: number, column: number, text: string) => void): void
}

/** In the order of their tabs. */
export function worksheets(parts: WorkbookParts): Worksheet[] {
  if (!parts.has('xl/workbook.xml')) throw new Error('no workbook')
  const partOf = new Map<string, string>()
  readPart(parts, 'xl/_rels/workbook.xml.rels', {
    onOpen(tag, { Id, Target = '' }) {
      if (tag === 'Relationship') partOf.set(Id, path.posix.resolve('/xl', Target).slice(1))
    },
  })
  const sheets: { readonly name: string; readonly part: string }[] = []
  let from1904 = false
  readPart(parts, 'xl/workbook.xml', {
    onOpen(tag, attributes) {
      if (tag === 'workbookPr') from1904 = ['1', 'true'].includes(attributes.date1904)
      if (tag === 'sheet') sheets.push({ name: attributes.name, part: partOf.get(relationOf(attributes)) ?? '' })
    },
  })
  const shownText = cellTexts(parts, from1904)
  return sheets
    .filter(({ part }) => part.startsWith('xl/worksheets/')) // the others are charts
    .map(({ name, part }) => ({ name, eachCell: (onCell) => readCells(parts, part, shownText, onCell) }))
}

type ShownText = (written: string, attributes: XmlAttributes) => string

function readCells(
  parts: WorkbookParts,
  part: string,
  shownText: ShownText,
  onCell: Parameters<Worksheet['eachCell']>[0],
): void {
  let row = 0
  let column = 0
  readTexts(parts, part, 'c', {
    // Most programs write where a row or a cell is. Else it follows the one before.
    onOpen(tag, { r: place }) {
      if (tag === 'row') [row, column] = [place ? Number(place) : row + 1, 0]
      if (tag === 'c') column = place ? columnOf(place) : column + 1
    },
    onItem: (written, attributes) => onCell(row, column, shownText(written, attributes)),
  })
}

/** What a cell shows for what is written in it. */
function cellTexts(parts: WorkbookParts, from1904: boolean): ShownText {
  const strings: string[] = []
  readTexts(parts, 'xl/sharedStrings.xml', 'si', { onItem: (text) => strings.push(text) })
  const kinds = numberKinds(parts)
  return (written, { t: type = 'n', s: style = '0' }) => {
    if (type === 's') return strings[Number(written)] ?? ''
    if (type === 'b') return written === '1' ? 'true' : 'false'
    if (type !== 'n' || written === '') return written
    return numberText(Number(written), kinds[Number(style)] ?? 'number', from1904)
  }
}

/** For each style of cells, by its number. */
function numberKinds(parts: WorkbookParts) {
  const codes = new Map<string, string>()
  const formats: string[] = []
  let isOfCells = false
  readPart(parts, 'xl/styles.xml', {
    onOpen(tag, { numFmtId = '0', formatCode }) {
      if (tag === 'numFmt') codes.set(numFmtId, formatCode)
      if (tag === 'cellXfs') isOfCells = true
      if (tag === 'xf' && isOfCells) formats.push(numFmtId)
    },
    onClose(tag) {
      if (tag === 'cellXfs') isOfCells = false
    },
  })
  return formats.map((id) => numberKind(Number(id), codes.get(id)))
}

interface TextListener {
  onOpen?: XmlListener['onOpen']
  onItem(text: string, attributes: XmlAttributes): void
}

/** Gives the text in each element of that name: a value, or several runs, but not how they are pronounced. */
function readTexts(parts: WorkbookParts, part: string, item: string, { onOpen, onItem }: TextListener): void {
  let attributes: XmlAttributes = {}
  let text = ''
  let isText = false
  let isPronunciation = false
  readPart(parts, part, {
    onOpen(tag, given) {
      onOpen?.(tag, given)
      if (tag === item) [attributes, text] = [given, '']
      if (tag === 'rPh') isPronunciation = true
      isText = tag === 'v' || (tag === 't' && !isPronunciation)
    },
    onText(piece) {
      if (isText) text += piece
    },
    onClose(tag) {
      isText = false
      if (tag === 'rPh') isPronunciation = false
      if (tag === item) onItem(text, attributes)
    },
  })
}

function readPart(parts: WorkbookParts, name: string, listener: XmlListener): void {
  const part = parts.get(name)
  if (part) readXml(String(part), listener)
}

/** Its name has a prefix that each program may choose: "r:id". */
function relationOf(attributes: XmlAttributes): string {
  return Object.entries(attributes).find(([name]) => name.endsWith(':id'))?.[1] ?? ''
}

/** 28 for "AB7". */
function columnOf(place: string): number {
  const letters = place.replace(/\d+$/, '')
  return Array.from(letters).reduce((column, letter) => column * 26 + letter.charCodeAt(0) - 64, 0)
}

/*
 * Turns the unpacked XML parts of Word documents and presentations into clipped text. Both
 * functions pick members by name, put them in order and pass each to `xmlText`; the rest of the
 * archive is ignored.
 */
import { clipped, isFull, joined } from './layout.ts'
import { xmlText } from './xml-text.ts'
import { safeZip } from './zip-members.ts'

const NO_TEXT = '(no extractable text)'
const WORD_PART = /^word\/(?:document|header\d+|footer\d+|footnotes|endnotes)\.xml$/
const SLIDE = /^ppt\/slides\/slide(\d+)\.xml$/

export async function docxText(bytes: Uint8Array): Promise<string> {
  const members = safeZip(bytes)
  const names = [...members.keys()].filter((name) => WORD_PART.test(name)).sort() // the document itself comes first
  const texts = names.map((name) => xmlText(String(members.get(name)), 'word'))
  return clipped(joined(texts.filter((text) => text !== ''))) || NO_TEXT
}

/** Slides are numbered by their place, as the reader of the presentation sees them. */
export async function pptxText(bytes: Uint8Array): Promise<string> {
  const members = safeZip(bytes)
  // Sorted as numbers, since as text slide10 would come before slide2.
  const numberOf = (name: string) => Number(SLIDE.exec(name)?.[1])
  const names = [...members.keys()].filter((name) => SLIDE.test(name)).sort((a, b) => numberOf(a) - numberOf(b))
  const blocks: string[] = []
  for (const [index, name] of names.entries()) {
    const xml = String(members.get(name))
    // An empty part gives no block but keeps its number, so the slides after it are still counted
    // by place.
    if (xml !== '') blocks.push(`Slide ${index + 1}:\n${xmlText(xml, 'presentation')}`)
    if (isFull(blocks)) break
  }
  return clipped(joined(blocks)) || NO_TEXT
}

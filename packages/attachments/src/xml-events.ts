import { SaxesParser } from 'saxes'

export type XmlAttributes = Readonly<Record<string, string>>

export interface XmlListener {
  onOpen?(tag: string, attributes: XmlAttributes): void
  onText?(text: string): void
  onClose?(tag: string): void
}

/**
 * Tells what stands in one XML part of a document, from its beginning to its end. Tags come without the prefix that some
 * programs write before each. Fails on what is no XML.
 */
export function readXml(xml: string, { onOpen, onText, onClose }: XmlListener): void {
  const parser = new SaxesParser()
  if (onOpen) parser.on('opentag', ({ name, attributes }) => onOpen(withoutPrefix(name), attributes))
  if (onText) parser.on('text', onText)
  if (onClose) parser.on('closetag', ({ name }) => onClose(withoutPrefix(name)))
  parser.write(xml).close()
}

function withoutPrefix(name: string): string {
  return name.slice(name.indexOf(':') + 1)
}

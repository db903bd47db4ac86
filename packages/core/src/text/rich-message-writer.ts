import type { HtmlNode } from './html-tree.ts'
import { isEmpty } from './rich-message-blocks.ts'
import { LineWriter, type Style } from './rich-message-inline.ts'
import { compactSpans } from './rich-message-spans.ts'
import type { RichMessageBlock } from './rich-message-types.ts'

/** Takes down a mail's blocks as they come. What is written between them are the lines of paragraphs. */
export class BlockWriter {
  readonly blocks: RichMessageBlock[] = []
  #lines = new LineWriter()

  write(node: HtmlNode, style: Style): void {
    this.#lines.write([node], style)
  }

  startLine(style: Style): void {
    this.#lines.startLine(style)
  }

  endParagraph(): void {
    const { spans, blankLines } = this.#lines
    if (spans.length === 0) return
    for (const [index, start] of [0, ...blankLines].entries()) {
      this.#push({ kind: 'paragraph', spans: compactSpans(spans.slice(start, blankLines[index])) })
    }
    this.#lines = new LineWriter()
  }

  add(block: RichMessageBlock): void {
    this.endParagraph()
    this.#push(block)
  }

  #push(block: RichMessageBlock): void {
    if (!isEmpty(block)) this.blocks.push(block)
  }
}

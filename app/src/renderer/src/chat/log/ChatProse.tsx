/*
 * Splits an answer into blocks with chatBlocks and draws them in order: code and lists here, the
 * rest through the Block used for mail threads. It is memoised on the text, so a new render of the
 * log doesn't parse unchanged answers again.
 */
import { memo } from 'react'
import { Block } from '../../thread/Block.tsx'
import { inOrder } from '../../thread/in-order.tsx'
import { MessageSpans } from '../../thread/MessageSpans.tsx'
import { chatBlocks } from './chat-blocks.ts'
import './ChatProse.css'

/** An answer of Vesk's, in the look of a mail. Whatever it holds is drawn as text. */
export const ChatProse = memo(({ text }: { readonly text: string }) => (
  <div className="chat-prose selectable" dir="auto">
    {inOrder(chatBlocks(text), (block) => {
      // Drawn in a pre, so that line breaks and indentation survive.
      if (block.kind === 'code') return <pre className="message-block chat-code">{block.text}</pre>
      // Block calls a plain paragraph 'text'; headings and quotes keep their kind.
      if (block.kind !== 'list')
        return <Block block={{ ...block, kind: block.kind === 'paragraph' ? 'text' : block.kind }} />
      // Only a numbered list passes on its start, so one that begins at 3 also counts from 3 on
      // screen.
      const List = block.ordered ? 'ol' : 'ul'
      return (
        <List className="message-block" data-kind="list" start={block.ordered ? block.start : undefined}>
          {inOrder(block.items, (item) => (
            <li>
              <MessageSpans text={item} />
            </li>
          ))}
        </List>
      )
    })}
  </div>
))

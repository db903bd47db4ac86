import type { MessageBlock } from './message-block-types.ts'

/** What bulk mail says in its small print. */
const BOILERPLATE = new RegExp(
  [
    'unsubscribe',
    'you(?: have)? receiv(?:ed|e|ing) this',
    'all rights reserved',
    '©',
    '\\(c\\)\\s*\\d{4}',
    'privacy (?:policy|notice)',
    'terms of (?:service|use)',
    'manage (?:your )?(?:email )?preferences',
    'update your preferences',
    'view (?:this|it) in (?:your )?browser',
    'opt out',
  ].join('|'),
  'i',
)

/** Marks the small print and all that follows it. Only in the second half: a mail may also be about such things. */
export function markFooter(blocks: readonly MessageBlock[]): MessageBlock[] {
  if (blocks.length < 4) return [...blocks]
  const half = Math.floor(blocks.length / 2)
  const start = blocks.findIndex((block, index) => index >= half && BOILERPLATE.test(blockText(block)))
  return blocks.map((block, index) => (start >= 0 && index >= start ? { ...block, footer: true } : block))
}

function blockText(block: MessageBlock): string {
  switch (block.kind) {
    case 'fields':
      return block.fields.map(({ label, value }) => `${label}: ${value}`).join('\n')
    case 'list':
      return block.items.join('\n')
    case 'links':
      return block.links.map(({ text }) => text).join('\n')
    case 'rule':
      return ''
    default:
      return block.text
  }
}

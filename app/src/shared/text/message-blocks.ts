import type { MessageBlock } from './message-block-types.ts'
import { markFooter } from './message-footer.ts'
import { LABEL_MAX, lineKind, type MessageLine, unemphasised } from './message-lines.ts'
import { type Run, readRuns } from './message-runs.ts'
import { titleOn } from './message-titles.ts'

/** A longer text is drawn as it was written. It could make so many lists and labels that the window stands still. */
const LONGEST = 400_000

/**
 * The layout that a mail's HTML had, read back from its text. Only where the signs are strong; everything else stays
 * the paragraph it was. Each pass rests on the ones before it.
 */
export function messageBlocks(body: string): MessageBlock[] {
  if (body.length > LONGEST) return [{ kind: 'text', text: body }]
  let blocks = readRuns(body).flatMap(classify)
  blocks = mergeFields(blocks)
  blocks = dropRepeats(blocks)
  blocks = mergeActions(blocks)
  blocks = promoteHeadings(blocks)
  blocks = mergeStanzas(blocks)
  blocks = trimRules(blocks)
  return markFooter(blocks)
}

function classify(run: Run): MessageBlock[] {
  if (run.kind === 'rule') return [{ kind: 'rule' }]
  if (run.kind === 'quote') return [{ kind: 'quote', text: run.text }]
  const action = actionOn(run.text)
  return action ? [action] : lineBlocks(run.text.split('\n'))
}

/** A short label and nothing but an address in parentheses behind it. */
function actionOn(text: string): MessageBlock | null {
  if (!text.endsWith(')')) return null
  // Two characters more than a label, for the asterisks around it.
  const [, before, href] = /^([^\n]{1,42}?)\s*\(\s*(https?:\/\/[^\s)]+)\s*\)$/.exec(text) ?? []
  if (!href) return null
  const label = unemphasised(before)
  if (label.length > LABEL_MAX || label.split(/\s+/).length > 5 || /[.,;:!?]$/.test(label)) return null
  return { kind: 'action', text: label, href }
}

function lineBlocks(lines: readonly string[]): MessageBlock[] {
  const kinds = lines.map(lineKind)
  const isAlone = (index: number) =>
    lines.length > 1 && kinds[index - 1]?.kind !== kinds[index].kind && kinds[index + 1]?.kind !== kinds[index].kind
  const goesOn = (index: number) => kinds[index - 1]?.kind === 'prose' && /^\s*[\p{Ll}<]/u.test(lines[index])
  const settled = kinds.map((line, index): MessageLine => {
    // A lone label or bullet among other lines belongs to their paragraph, and so does the "wrote:" of a wrapped line.
    const isProse = line.kind === 'caption' ? goesOn(index) : isAlone(index)
    return isProse ? { kind: 'prose', text: lines[index] } : line
  })
  return grouped(settled, (line, next) => line.kind === next.kind && line.kind !== 'caption').map(blockOfLines)
}

/** The lines are all of one kind. */
function blockOfLines(lines: readonly MessageLine[]): MessageBlock {
  const texts = () => lines.map((line) => (line.kind === 'field' ? '' : line.text))
  switch (lines[0].kind) {
    case 'field':
      return { kind: 'fields', fields: lines.flatMap((line) => (line.kind === 'field' ? line.field : [])) }
    case 'item':
      return { kind: 'list', items: texts() }
    case 'caption':
      return { kind: 'heading', text: lines[0].text }
    case 'prose':
      return { kind: 'text', text: texts().join('\n') }
  }
}

function mergeFields(blocks: readonly MessageBlock[]): MessageBlock[] {
  return grouped(blocks, (block, next) => block.kind === 'fields' && next.kind === 'fields').map((group) =>
    group.length === 1
      ? group[0]
      : { kind: 'fields', fields: group.flatMap((block) => (block.kind === 'fields' ? block.fields : [])) },
  )
}

/** Senders often write a button's label again beside it, for programs that don't show the button. */
function dropRepeats(blocks: readonly MessageBlock[]): MessageBlock[] {
  const says = (text: string, block?: MessageBlock) =>
    block?.kind === 'action' && block.text.trim().toLowerCase() === text.trim().toLowerCase()
  return blocks.filter(
    (block, index) =>
      !isOneLine(block) || !(says(block.text, blocks[index - 1]) || says(block.text, blocks[index + 1])),
  )
}

const LINK_ROW = 3

function mergeActions(blocks: readonly MessageBlock[]): MessageBlock[] {
  return grouped(blocks, (block, next) => block.kind === 'action' && next.kind === 'action').flatMap((group) => {
    if (group.length < LINK_ROW) return group
    const links = group.flatMap((block) => (block.kind === 'action' ? { text: block.text, href: block.href } : []))
    return { kind: 'links', links }
  })
}

/** A line that reads like a title is one when it stands over something substantial. */
function promoteHeadings(blocks: readonly MessageBlock[]): MessageBlock[] {
  return blocks.map((block, index) => {
    const title = isOneLine(block) && isSubstantial(blocks[index + 1]) ? titleOn(block.text) : null
    return title === null ? block : { kind: 'heading', text: title }
  })
}

function isSubstantial(block: MessageBlock | undefined): boolean {
  return block?.kind === 'fields' || block?.kind === 'list' || (block?.kind === 'text' && block.text.length >= 60)
}

const STANZA_LINE = 48

/** Short facts that stood one below the other, each in a block of its own: a name, a rating, an offer. */
function mergeStanzas(blocks: readonly MessageBlock[]): MessageBlock[] {
  return grouped(blocks, (block, next) => isStanzaLine(block) && isStanzaLine(next)).map((group) =>
    group.length === 1
      ? group[0]
      : { kind: 'text', text: group.map((block) => (block.kind === 'text' ? block.text : '')).join('\n') },
  )
}

function isStanzaLine(block: MessageBlock): boolean {
  return isOneLine(block) && block.text.length <= STANZA_LINE && !/[.!?]$/.test(block.text)
}

function isOneLine(block: MessageBlock): block is MessageBlock & { readonly kind: 'text' } {
  return block.kind === 'text' && !block.text.includes('\n')
}

/** A rule parts two blocks. At an end, or behind another rule, it parts nothing. */
function trimRules(blocks: readonly MessageBlock[]): MessageBlock[] {
  return blocks.filter(
    ({ kind }, index) =>
      kind !== 'rule' || (index > 0 && index < blocks.length - 1 && blocks[index - 1].kind !== 'rule'),
  )
}

/** Cuts a list wherever two neighbours don't belong together. */
function grouped<T>(items: readonly T[], together: (item: T, next: T) => boolean): T[][] {
  const groups: T[][] = []
  for (const item of items) {
    const group = groups.at(-1)
    if (group && together(group[group.length - 1], item)) group.push(item)
    else groups.push([item])
  }
  return groups
}

import { type RefObject, useLayoutEffect } from 'react'

/** In px, of each passage by the id of its message. */
const knownHeights = new Map<string, readonly number[]>()

/**
 * Passages that aren't laid out take the room that they had when the message was last open, so that it opens where it was left.
 * At first most of them are guessed by those at the end. These have their height from the start: the key End leads there.
 */
export function usePassageHeights(content: RefObject<HTMLElement | null>, messageId: string): void {
  useLayoutEffect(() => {
    const passages = [...(content.current?.querySelectorAll<HTMLElement>('.passage') ?? [])]
    if (passages.length === 0) return
    const heights = knownHeights.get(messageId) ?? guessedHeights(passages)
    for (const [place, { style }] of passages.entries()) style.containIntrinsicBlockSize = `auto ${heights[place]}px`
    return () => {
      const exact = passages.map((passage) => passage.getBoundingClientRect().height) // rounded, hundreds would add up to lines
      knownHeights.set(messageId, exact)
    }
  }, [content, messageId])
}

/** In px: more than a window shows at once. */
const END = 2000

function guessedHeights(passages: readonly HTMLElement[]): number[] {
  const heights = passages.map(({ offsetHeight }) => offsetHeight)
  let place = passages.length
  let factor = 1
  for (let seen = 0; seen < END && place > 0; seen += heights[place]) {
    place -= 1
    const height = laidOutHeight(passages[place])
    factor = height / heights[place]
    heights[place] = height
  }
  return heights.map((height, index) => (index < place ? height * factor : height))
}

function laidOutHeight(passage: HTMLElement): number {
  passage.style.contentVisibility = 'visible'
  const height = passage.offsetHeight
  passage.style.contentVisibility = ''
  return height
}

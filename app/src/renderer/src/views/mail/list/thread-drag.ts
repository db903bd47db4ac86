/** What a dragged row carries: the ids of conversations, as the JSON text of an array. */
export const THREADS_TYPE = 'application/x-tolvane-threads'

export function carryThreads(drag: DataTransfer, threadIds: readonly string[]): void {
  drag.setData(THREADS_TYPE, JSON.stringify(threadIds))
}

/** None when something else was dropped: any page or program can offer data of this type. */
export function droppedIds(drop: DataTransfer): string[] {
  const carried = parse(drop.getData(THREADS_TYPE))
  return Array.isArray(carried) ? carried.filter((id) => typeof id === 'string') : []
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text)
  } catch {
    return null
  }
}

const FENCE = '```'

/**
 * The JSON object inside a command-line agent's answer, which may stand in a code fence or between sentences. Text
 * without an object comes back trimmed, so that parsing it fails and reads as a broken schema.
 */
export function extractJson(text: string): string {
  const answer = withoutFence(text.trim())
  const start = answer.indexOf('{')
  const end = answer.lastIndexOf('}')
  return start !== -1 && end > start ? answer.slice(start, end + 1) : answer
}

function withoutFence(text: string): string {
  // An answer that is the object itself can hold fences of its own, in a draft that quotes code.
  if (text.startsWith('{')) return text
  const open = text.indexOf(FENCE)
  const close = open === -1 ? -1 : text.indexOf(FENCE, open + FENCE.length)
  if (close === -1) return text
  return text
    .slice(open + FENCE.length, close)
    .replace(/^json/, '')
    .trim()
}

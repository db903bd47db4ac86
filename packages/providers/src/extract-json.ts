const FENCE = '```'

/**
 * The JSON object inside a command-line agent's answer, which may stand in a code fence or between sentences. Text
 * without an object comes back trimmed, so that parsing it fails and reads as a broken schema.
 */
export function extractJson(text: string): string {
  const answer = text.trim()
  // The fence comes second: the object can hold fences of its own, in a draft that quotes code.
  return [answer, fenced(answer)].map(betweenBraces).find(isJson) ?? answer
}

function fenced(text: string): string {
  const open = text.indexOf(FENCE)
  const close = text.indexOf(FENCE, open + FENCE.length)
  return open === -1 || close === -1 ? '' : text.slice(open + FENCE.length, close)
}

/** From where an object begins. A brace in the sentence before it, as in "thread {1}", begins none. */
function betweenBraces(text: string): string {
  const start = text.search(/\{\s*["}]/)
  return start === -1 ? '' : text.slice(start, text.lastIndexOf('}') + 1)
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text)
    return true
  } catch {
    return false
  }
}

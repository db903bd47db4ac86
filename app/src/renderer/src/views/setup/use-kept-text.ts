import { useState } from 'react'

/** A short text that outlives the window. Where the browser keeps nothing, it lasts for the visit. */
export function useKeptText(key: string): readonly [string | null, (text: string | null) => void] {
  const [text, setText] = useState(() => storedText(key))
  const keep = (next: string | null) => {
    setText(next)
    storeText(key, next)
  }
  return [text, keep]
}

function storedText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

function storeText(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {
    // The visit goes on with what it holds.
  }
}

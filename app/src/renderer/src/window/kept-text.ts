import { useState } from 'react'

/**
 * A short text that outlives the window. One with no storage, or a full one, keeps it for the visit: `null` is none, and
 * nothing here throws.
 */
export function useKeptText(key: string): readonly [string | null, (text: string | null) => void] {
  const [text, setText] = useState(() => keptText(key))
  const keep = (next: string | null) => {
    setText(next)
    keepText(key, next)
  }
  return [text, keep]
}

export function keptText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function keepText(key: string, text: string | null): void {
  try {
    if (text === null) localStorage.removeItem(key)
    else localStorage.setItem(key, text)
  } catch {} // the visit goes on with what it holds
}

import { useEffect, useState } from 'react'

/** By field. It lasts as long as the window. */
const unsavedTexts = new Map<string, string>()

/** The text of a field that a key, or a click on an alert, can take away at any moment. On the next visit it is there again. */
export function useUnsavedText(field: string, stored: string) {
  const [text, setText] = useState(() => unsavedTexts.get(field) ?? stored)
  useEffect(() => {
    if (text === stored) unsavedTexts.delete(field)
    else unsavedTexts.set(field, text)
  }, [field, text, stored])
  return [text, setText] as const
}

import { useEffect, useEffectEvent } from 'react'
import { keepText } from '../window/kept-text.ts'

const NEWS_KEY = 'tolvane.window-news'

/**
 * Acts each time that the user comes back to this window, since most of what was changed in another has not been heard of here,
 * and whenever another one tells of a change.
 */
export function useWindowReturn(act: () => unknown): void {
  const comeBack = useEffectEvent(act)
  useEffect(() => {
    const hear = () => void comeBack()
    const hearNews = ({ key }: StorageEvent) => void (key === NEWS_KEY && comeBack())
    window.addEventListener('focus', hear)
    window.addEventListener('storage', hearNews)
    return () => {
      window.removeEventListener('focus', hear)
      window.removeEventListener('storage', hearNews)
    }
  }, [])
}

/** For what shows there while the user is here. The same news twice is told once. */
export function tellOtherWindows(news: string): void {
  keepText(NEWS_KEY, news)
}

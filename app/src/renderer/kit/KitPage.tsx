/*
 * A table of named pages feeds both the tabs and the choice of what is drawn. The name of the
 * current page lives in state and is copied to the address when a tab is selected, so a reload
 * comes back to the same page. Apart from that, a text scale is laid over the whole document
 * through its CSS variables.
 */
import { type ReactNode, useLayoutEffect, useState } from 'react'
import { Tabs } from '../src/components/Tabs.tsx'
import { ViewHeader } from '../src/components/ViewHeader.tsx'
import { Chats } from './Chats.tsx'
import { Composers } from './Composers.tsx'
import { Controls } from './Controls.tsx'
import { Conversations } from './Conversations.tsx'
import { Foundations } from './Foundations.tsx'
import { Icons } from './Icons.tsx'
import { Layers } from './Layers.tsx'
import { Mail } from './Mail.tsx'
import { MailRows } from './MailRows.tsx'
import { Menus } from './Menus.tsx'
import { Messages } from './Messages.tsx'
import { Rows } from './Rows.tsx'
import { ThreadWindows } from './ThreadWindows.tsx'
import { Updates } from './Updates.tsx'
import './KitPage.css'

/**
 * A key is the tab's id, its label and the name in the address all at once, so renaming one breaks
 * addresses that were kept.
 */
const PAGES: Record<string, () => ReactNode> = {
  Foundations,
  Controls,
  Messages,
  Menus,
  Layers,
  Icons,
  Rows,
  'Mail rows': MailRows,
  Mail,
  Conversations,
  Composer: Composers,
  'Thread window': ThreadWindows,
  Chat: Chats,
  Updates,
}

/** Every part of the screens in every state. It is no part of the application. The address names the page to show. */
export function KitPage() {
  // Read once, at the first render. Decoding is needed for names with a space: 'Mail rows' stands
  // in the address as Mail%20rows.
  const [page, setPage] = useState(() => decodeURIComponent(location.hash.slice(1)) || 'Foundations')
  const [scale, setScale] = useState('1')
  useTextScale(Number(scale))
  const Page = PAGES[page] ?? Foundations
  const select = (id: string) => {
    location.hash = id
    setPage(id)
  }
  return (
    <main className="kit">
      <div className="kit__column">
        <ViewHeader
          title="Screen kit"
          meta="every part in every state"
          metaMore="Point at it, press it, walk through it with Tab. A change of its source shows here at once."
          actions={
            <select
              className="kit__scale"
              aria-label="Text size"
              value={scale}
              onChange={(event) => setScale(event.target.value)}
            >
              <option value="1">Text 100 %</option>
              <option value="2">Text 200 %</option>
            </select>
          }
        />
        <Tabs tabs={Object.keys(PAGES).map((id) => ({ id, label: id }))} active={page} onSelect={select} />
        <Page />
      </div>
    </main>
  )
}

const TEXT_SIZES = ['heading', 'figure', 'title', 'base', 'sm', 'xs', 'label', 'mono', 'mono-sm']

/**
 * Runs before the browser paints, so the old size is not seen in between.
 */
function useTextScale(scale: number): void {
  useLayoutEffect(() => {
    const { style } = document.documentElement
    const names = TEXT_SIZES.map((size) => `--text-${size}`)
    // The overrides of the last run must go before anything is read. Otherwise going from 2 back
    // to 1 would multiply the doubled size by 1 and leave it doubled.
    for (const name of names) style.removeProperty(name)
    const sizes = getComputedStyle(document.documentElement)
    // All sizes are read before the first is written, because the computed style is live. A size
    // of 13px at scale 2 becomes calc(13px * 2).
    const scaled = names.map((name) => [name, `calc(${sizes.getPropertyValue(name)} * ${scale})`] as const)
    for (const [name, size] of scaled) style.setProperty(name, size)
  }, [scale])
}

import { GLYPHS } from './glyphs.tsx'

export type SidebarIconName = keyof typeof GLYPHS

export interface SidebarIconProps {
  readonly name: SidebarIconName
  /** In px. */
  readonly size?: number
}

/** A line icon in the colour of the text around it. It says nothing by itself: the control has the name. */
export function SidebarIcon({ name, size = 16 }: SidebarIconProps) {
  return (
    <svg
      className="app-sidebar__icon"
      width={size}
      height={size}
      viewBox="0 0 24 24"
      fill="none"
      stroke="currentColor"
      strokeWidth="1.75"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
    >
      {GLYPHS[name]}
    </svg>
  )
}

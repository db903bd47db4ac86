import { ALL_VIEW_IDS } from '../../window/view-ids.ts'
import type { SidebarIconName } from './SidebarIcon.tsx'

/** The views whose row has an icon, each with the icon of its own name. */
export const VIEW_ICONS: readonly SidebarIconName[] = ALL_VIEW_IDS.filter((view) => view !== 'setup')

/** A row without an icon shows its dot instead. */
export function viewIcon(view: string | null | undefined): SidebarIconName | undefined {
  return VIEW_ICONS.find((name) => name === view)
}

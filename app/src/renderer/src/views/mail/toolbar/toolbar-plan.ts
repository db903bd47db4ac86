export interface ToolbarAction {
  /** No other action of the toolbar has it. */
  readonly id: string
  readonly label: string
  readonly onSelect: () => void
  readonly disabled?: boolean
  readonly title?: string
  /** Drawn filled. One action at most. */
  readonly primary?: boolean
}

export interface ToolbarGroup {
  /** Heads what the menu has of the group. */
  readonly label: string
  readonly actions: readonly ToolbarAction[]
}

export type ToolbarPlanItem =
  { readonly kind: 'action'; readonly action: ToolbarAction } | { readonly kind: 'separator' }

/** The row with these actions on it. A separator stands between two groups that both show something. */
export function toolbarPlan(groups: readonly ToolbarGroup[], inline: readonly string[]): ToolbarPlanItem[] {
  const plan: ToolbarPlanItem[] = []
  for (const { actions } of groups) {
    const shown = actions.filter(({ id }) => inline.includes(id))
    if (shown.length > 0 && plan.length > 0) plan.push({ kind: 'separator' })
    plan.push(...shown.map((action) => ({ kind: 'action', action }) as const))
  }
  return plan
}

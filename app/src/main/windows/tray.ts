import { existsSync } from 'node:fs'
import path from 'node:path'
import type { Clock } from '@tolvane/core/clock.ts'
import type { TriageRepo } from '@tolvane/core/repos/agents/triage.ts'
import type { SettingsRepo } from '@tolvane/core/repos/settings/settings.ts'
import type { Desktop, Tray, TrayItem } from '@tolvane/desktop/desktop.ts'
import { APP_NAME } from '#shared/product.ts'
import type { Outside } from '../outside.ts'
import { focusOrCreate, openView } from './main-window.ts'

/** What waits for the user. Unread mail is no such thing. */
export interface TrayCounts {
  /** Threads that need a decision or a reply, and those held back. */
  readonly awaitingYou: number
  readonly held: number
}

const REFRESH_MS = 60_000

/**
 * The way to the application when it has no window. Without an icon it still stands for one: a second launch then opens
 * the window.
 */
export class TrayController {
  readonly #desktop: Desktop
  readonly #clock: Clock
  readonly #readCounts: () => TrayCounts
  #counts: TrayCounts = { awaitingYou: 0, held: 0 }
  #icon: Tray | null = null
  #isStopped = false
  #cancelRefresh = () => {}

  constructor({ desktop, clock }: Outside, readCounts: () => TrayCounts) {
    this.#desktop = desktop
    this.#clock = clock
    this.#readCounts = readCounts
  }

  async start(): Promise<void> {
    this.#keepFresh()
    const { loginItem } = this.#desktop
    if (loginItem.opensAtLogin()) loginItem.setOpenAtLogin(true) // the application may have moved since
    const icon = await this.#createIcon()
    if (this.#isStopped) icon?.remove()
    else this.#icon = icon
    this.#render()
  }

  stop(): void {
    this.#isStopped = true
    this.#cancelRefresh()
    this.#icon?.remove()
    this.#icon = null
  }

  /** Shows what waits now. */
  refresh(): void {
    const { awaitingYou, held } = this.#readCounts()
    if (awaitingYou === this.#counts.awaitingYou && held === this.#counts.held) return
    this.#counts = { awaitingYou, held }
    this.#render()
  }

  #keepFresh(): void {
    this.#cancelRefresh = this.#clock.after(REFRESH_MS, () => this.#keepFresh())
    this.refresh()
  }

  async #createIcon(): Promise<Tray | null> {
    const image = trayImage(this.#desktop)
    if (!image) {
      console.warn('[tray] icon not found, skipping tray')
      return null
    }
    const onClick = () => void focusOrCreate(this.#desktop)
    const icon = await this.#desktop.createTray({ title: APP_NAME, image, onClick })
    if (icon.missing) console.warn(`[tray] there is no icon: ${icon.missing}`)
    return icon
  }

  #render(): void {
    this.#desktop.setBadge(this.#counts.awaitingYou)
    this.#icon?.setToolTip(summaryOf(this.#counts))
    this.#icon?.setMenu(trayMenu(this.#desktop, this.#counts))
  }
}

/** Nothing, when the user wants no count. */
export function trayCounts(triage: TriageRepo, settings: SettingsRepo): TrayCounts {
  if (!settings.notifications().trayBadge) return { awaitingYou: 0, held: 0 }
  const { needs_decision, needs_reply, held } = triage.counts()
  return { awaitingYou: needs_decision + needs_reply + held, held }
}

function summaryOf({ awaitingYou, held }: TrayCounts): string {
  if (awaitingYou === 0) return `${APP_NAME} · nothing awaiting you`
  return `${APP_NAME} · ${awaitingYou} awaiting you${held > 0 ? ` (${held} held)` : ''}`
}

function trayMenu(desktop: Desktop, counts: TrayCounts): TrayItem[] {
  const { loginItem, lifecycle } = desktop
  const isHeld = counts.held > 0
  return [
    { kind: 'text', label: summaryOf(counts) },
    { kind: 'separator' },
    { kind: 'command', label: 'Daily brief', choose: () => void openView(desktop, 'brief') },
    {
      kind: 'command',
      label: isHeld ? `Triage queue (${counts.held} held)` : 'Triage queue',
      choose: () => void openView(desktop, 'triage', isHeld ? 'all' : undefined), // other tabs don't show what is held
    },
    { kind: 'separator' },
    {
      kind: 'check',
      label: 'Open at login',
      checked: loginItem.opensAtLogin(),
      choose: (checked) => loginItem.setOpenAtLogin(checked),
    },
    { kind: 'separator' },
    { kind: 'command', label: `Quit ${APP_NAME}`, choose: () => lifecycle.quit() },
  ]
}

function trayImage(desktop: Desktop): string | undefined {
  const folders = desktop.isPackaged
    ? [desktop.path('resources'), path.join(desktop.path('resources'), 'build')]
    : ['build', '../../build'].map((name) => path.resolve(name))
  return folders.map((name) => path.join(name, 'tray.png')).find(existsSync)
}

import type { ReactNode } from 'react'
import type { AppInfo, StoreStatus } from '#shared/views/status.ts'
import { Button } from '../../components/Button.tsx'
import type { Attempt } from '../../hooks/use-problem.ts'
import { releaseNotesFor } from '../../window/updates/release-notes.ts'
import { LocalBackup } from './backup/LocalBackup.tsx'
import { SettingsCard } from './parts/SettingsCard.tsx'
import { VersionButtons } from './updates/VersionButtons.tsx'
import './MachineCard.css'

export interface MachineCardProps {
  readonly status: StoreStatus | undefined
  readonly info: AppInfo | undefined
  readonly attempt: Attempt
  readonly onOpenWhatsNew: () => void
  /** The software updates. */
  readonly children: ReactNode
}

/** What is installed here, and how the local data is kept. */
export function MachineCard({ status, info, attempt, onOpenWhatsNew, children }: MachineCardProps) {
  return (
    <SettingsCard title="This machine">
      <dl className="machine-facts">
        {[...dataFacts(status), ...buildFacts(info)].map(({ label, value = '—', isWarning = false }) => (
          <div key={label} className="machine-facts__fact" data-warning={isWarning}>
            <dt>{label}</dt>
            <dd className="selectable">{value}</dd>
          </div>
        ))}
      </dl>
      {info && <VersionButtons info={info} attempt={attempt} onOpenWhatsNew={onOpenWhatsNew} />}
      <LocalBackup />
      <p className="settings-card__about">
        The log records what the agents and the sync loop did, and what failed. It holds no message content — subjects
        and folder names are deliberately left out — so it is safe to send with a bug report.
      </p>
      <div className="settings-card__actions">
        <Button onClick={() => attempt(() => window.tolvane.revealLogFile(), 'Could not show the log file')}>
          Show the log file
        </Button>
      </div>
      {children}
    </SettingsCard>
  )
}

interface Fact {
  readonly label: string
  /** Undefined until it has been read. */
  readonly value: string | undefined
  readonly isWarning?: boolean
}

function dataFacts(status: StoreStatus | undefined): readonly Fact[] {
  const isSealed = status?.keyCustody === 'keychain'
  return [
    {
      label: 'Local data',
      value: status && `${status.messageCount.toLocaleString()} messages · schema v${status.schemaVersion}`,
    },
    {
      label: 'Encryption',
      value: status && (isSealed ? 'on · key in OS keychain' : 'on · key on disk (dev only)'),
      isWarning: status && !isSealed,
    },
    {
      label: 'Mailbox writes',
      value: status && mailboxWrites(status.sideEffectCount),
      isWarning: status && status.sideEffectCount > 0,
    },
  ]
}

function mailboxWrites(count: number): string {
  if (count === 0) return 'none recorded by TolvaneMail'
  return `${count.toLocaleString()} recorded mailbox-changing action${count === 1 ? '' : 's'}`
}

function buildFacts(info: AppInfo | undefined): readonly Fact[] {
  return [
    { label: 'Version', value: info && `TolvaneMail ${info.version}` },
    { label: 'Release', value: info && release(info) },
    { label: 'Build', value: info && build(info) },
    { label: 'Channel', value: info && (info.channel === 'public' ? 'Public release' : 'Development build') },
    { label: 'Runtime', value: info && `${info.platform} · Node ${info.runtimeVersion}` },
  ]
}

function release({ version }: AppInfo): string {
  const notes = releaseNotesFor(version)
  return notes ? `${notes.date} · ${notes.title}` : 'Local or legacy build'
}

function build({ revision, builtAt }: AppInfo): string {
  return revision ? `${revision.slice(0, 12)} · ${builtAt ?? 'date not stamped'}` : 'not stamped'
}

import { useState } from 'react'
import type { DailyBrief } from '#shared/views/brief.ts'
import type { ProviderCheckView } from '#shared/views/model-routes.ts'
import { useAction } from '../../hooks/use-action.ts'
import { ipcErrorMessage } from '../../ipc-error-message.ts'

/** Why the last build gave nothing: the way to the model, or there was nothing to write about. */
export interface BuildIssue {
  readonly kind: 'provider' | 'empty'
  readonly message: string
}

export interface BriefBuild {
  readonly running: 'build' | 'check' | null
  readonly issue: BuildIssue | undefined
  /** What the last check of the route said. */
  readonly check: ProviderCheckView | undefined
  readonly build: () => void
  readonly checkProvider: () => void
}

interface Report extends Partial<Pick<BriefBuild, 'issue' | 'check'>> {
  /** When the brief was written that was there then. */
  readonly writtenAt: string | undefined
}

const NOTHING_JUDGED: BuildIssue = {
  kind: 'empty',
  message: 'Nothing is classified yet, so there is nothing to brief on. Run the Reviewer from Triage first.',
}

/** Writes the brief at the user's wish. A failure is told until there is a newer brief, wherever that was asked for. */
export function useBriefBuild(brief: DailyBrief | null, onWritten: (brief: DailyBrief) => void): BriefBuild {
  const { running, run } = useAction<'build' | 'check'>()
  const [report, setReport] = useState<Report | null>(null)
  const writtenAt = brief?.generatedAt
  const isCurrent = !brief || writtenAt === report?.writtenAt
  return {
    running,
    issue: isCurrent ? report?.issue : undefined,
    check: isCurrent ? report?.check : undefined,
    build: () =>
      run('build', async () => {
        setReport(null)
        const written = await writeBrief()
        if ('kind' in written) setReport({ writtenAt, issue: written })
        else onWritten(written)
      }),
    checkProvider: () =>
      run('check', async () => {
        const issue = report?.issue
        setReport({ writtenAt, issue })
        setReport({ writtenAt, issue, check: await checkBriefRoute() })
      }),
  }
}

async function writeBrief(): Promise<DailyBrief | BuildIssue> {
  try {
    const { brief, error } = await window.tolvane.generateBrief()
    if (error) return { kind: 'provider', message: error }
    return brief ?? NOTHING_JUDGED
  } catch (error) {
    return { kind: 'provider', message: ipcErrorMessage(error) }
  }
}

async function checkBriefRoute(): Promise<ProviderCheckView> {
  try {
    return await window.tolvane.checkAiProvider('brief')
  } catch {
    return { ok: false, message: 'Could not complete the synthetic provider check.' }
  }
}

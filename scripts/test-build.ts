import { rmSync } from 'node:fs'
import path from 'node:path'
import { createBuilder } from 'vite'
import type { TestProject } from 'vitest/node'

declare module 'vitest' {
  interface ProvidedContext {
    /** The folder with the built application. */
    built: string
  }
}

/**
 * Window tests need the built application. Each run makes its own, so none sees a stale one or disturbs another run. It
 * lies in the workspace, where the background process finds its packages.
 */
export default async function buildForTests(project: TestProject): Promise<() => void> {
  const built = path.join(import.meta.dirname, `../app/dist/test-${process.pid}`)
  const into = (folder: string) => ({ build: { outDir: path.join(built, folder) } })
  const environments = { client: into('renderer'), bridge: into('preload'), background: into('main') }
  const builder = await createBuilder({ environments, logLevel: 'warn' })
  await builder.buildApp()
  project.provide('built', built)
  return () => rmSync(built, { recursive: true, force: true })
}

import { composeDraft } from '@tolvane/testkit/page/compose-draft.ts'
import { FakeBridge } from '@tolvane/testkit/page/fake-bridge.ts'
import type { ComposeDraftView, SaveComposeDraftRequest } from '#shared/views/compose.ts'

/** One draft in the hands of the background process, with its rules about revisions. */
export class StoredDraft {
  draft: ComposeDraftView
  readonly bridge = new FakeBridge({
    composeDraft: () => this.draft,
    saveComposeDraft: (request) => this.save(request),
    queueComposeSend: (_, expectedRevision) => {
      this.#refuseOld(expectedRevision, 'Reload it before sending.')
      return this.write({ state: 'queued' })
    },
    cancelComposeSend: () => (this.draft.state === 'queued' ? this.write({ state: 'editing' }) : this.draft),
    discardComposeDraft: () => this.write({ state: 'discarded' }),
  })

  constructor(more: Partial<ComposeDraftView> = {}) {
    this.draft = composeDraft(more)
  }

  /** Changes it without asking, as another window or the sender does. */
  write(change: Partial<ComposeDraftView>): ComposeDraftView {
    this.draft = { ...this.draft, ...change, revision: this.draft.revision + 1 }
    return this.draft
  }

  save({ id: _, expectedRevision, ...fields }: SaveComposeDraftRequest): ComposeDraftView {
    const { state } = this.draft
    if (state === 'sent' || state === 'discarded') throw new Error('That draft can no longer be edited.')
    this.#refuseOld(expectedRevision, 'Reload it before editing.')
    const isChanged = JSON.stringify({ ...this.draft, ...fields }) !== JSON.stringify(this.draft)
    return isChanged ? this.write({ ...fields, state: 'editing', revised: true, lastError: null }) : this.draft
  }

  #refuseOld(expectedRevision: number, advice: string): void {
    if (expectedRevision === this.draft.revision) return
    throw new Error(`This draft changed in another window. ${advice}`)
  }
}

/*
 * Holds at most one folder draft and takes it from an empty name to a folder on the deployment. A
 * submit sends the trimmed name, then clears the draft, reloads the parent in the tree and shows a
 * toast. A failure leaves the draft in place with its message, ready for another attempt.
 */
import { useState } from 'react'
import { toast } from '@renderer/kit/toasts/toastStore'
import { failureMessage } from '@renderer/services/loomwell/transport'
import { createKnowledgeClient } from '@renderer/services/loomwell/knowledge/knowledgeClient'
import type { Connection } from '@renderer/services/session/connection'
import type { SpacesTree } from '../tree/createSpacesTree'

/** A folder that somebody is naming, in the place where it will be. */
export interface NewFolderDraft {
  /** Names the draft: an answer changes only the one that it belongs to. */
  readonly id: object
  readonly parentPath: string
  readonly name: string
  readonly error: string
  readonly isCreating: boolean
}

export interface NewFolder {
  draft: NewFolderDraft | null
  begin(parentPath: string): void
  rename(name: string): void
  discard(): void
  submit(): Promise<void>
}

export function useNewFolder({ transport, session }: Connection, tree: SpacesTree): NewFolder {
  const [draft, setDraft] = useState<NewFolderDraft | null>(null)

  async function submit() {
    if (!draft || draft.isCreating) return
    const { id, parentPath } = draft
    // Changes the draft only while its id is still the current one, so a late answer cannot touch
    // a draft begun since. Null removes the draft; a partial object is merged into it.
    const change = (next: Partial<NewFolderDraft> | null) =>
      setDraft((current) => (current?.id === id ? next && { ...current, ...next } : current))
    const name = draft.name.trim()
    if (!name) return change({ error: 'Enter a folder name.' })
    change({ error: '', isCreating: true })
    try {
      const path = await createKnowledgeClient(transport).createFolderPath(parentPath, name)
      change(null)
      // The folder exists by now; after the end of the session, only the reload and the toast are
      // left out.
      if (session.signal.aborted) return
      tree.reload(parentPath)
      toast.success(`Created "${path}"`)
    } catch (failure) {
      change({ error: failureMessage(failure), isCreating: false })
    }
  }

  return {
    draft,
    begin(parentPath) {
      // A new object equals no other, so even a second draft in the same folder has an id of its
      // own.
      setDraft({ id: {}, parentPath, name: '', error: '', isCreating: false })
      tree.open(parentPath)
    },
    // Typing clears the last error. Once the draft is gone, null stays null.
    rename: (name) => setDraft((current) => current && { ...current, name, error: '' }),
    discard: () => setDraft(null),
    submit,
  }
}

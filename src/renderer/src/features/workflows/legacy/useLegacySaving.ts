/*
 * Two ways to change a workflow through the older API meet here. Renaming sends the draft graph
 * with a new name under a time limit and throws a worded error to its caller, while publishing
 * validates the draft first and reports through the shared saving state. Both write through send,
 * which hands the returned workflow to onSaved, and both run inside attempt, which reads the
 * workflow again after a conflict.
 */
import { useState } from 'react'
import { withTimeLimit } from '@shared/async/timeLimit'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { isConflict } from '@renderer/services/loomwell/transport'
import type { OlderWorkflowApi } from '@renderer/services/loomwell/workflows/olderApi'
import type { Workflow, WorkflowIssue } from '@renderer/services/loomwell/workflows/workflow'
import { usePlatform } from '@renderer/services/session/platform'
import { CHANGE_LIMIT_MS, useDeploymentSaving } from '@renderer/services/saving/useDeploymentSaving'
import { wordLegacyFailure } from './wording'

/** Renames and publishes a workflow. What is published was checked just before. */
export function useLegacySaving(
  api: OlderWorkflowApi,
  workflow: Workflow,
  /** Reads the workflow as it is now. */
  refresh: () => Promise<void>,
  onSaved: (workflow: Workflow) => void,
) {
  const { draft_graph: graph, draft_version, id, validation } = workflow
  const { clock } = usePlatform()
  const [keys] = useState(createIntentKeys)
  const [isRenaming, setIsRenaming] = useState(false)
  const [checked, setChecked] = useState<{ version: number; issues: WorkflowIssue[] } | null>(null)
  const { save, isSaving, error, setError } = useDeploymentSaving('Workflow', {
    failure: wordLegacyFailure,
  })

  /** After a change elsewhere the next attempt needs what is there now. */
  async function attempt(write: () => Promise<void>) {
    try {
      await write()
    } catch (failure) {
      // The fresh read is awaited before the conflict is rethrown. If that read fails too, its
      // failure is the one the caller gets.
      if (isConflict(failure)) await refresh()
      throw failure
    }
  }
  // The intent is spelled out as JSON, such as ["rename A","w1",4], so another name, workflow or
  // draft version gives a different text.
  const send = async (what: string, write: (idempotency_key: string) => Promise<Workflow>) =>
    onSaved(await keys.send(JSON.stringify([what, id, draft_version]), write))

  return {
    isBusy: isSaving || isRenaming,
    error,
    clearError: () => setError(''),
    issues: checked?.version === draft_version ? checked.issues : (validation.issues ?? []),

    async rename(name: string): Promise<void> {
      // Without a draft graph there is nothing to send back, and the call resolves without an
      // error.
      if (!graph) return
      setIsRenaming(true)
      try {
        const renamed = { ...graph, name }
        const write = () =>
          send(`rename ${name}`, (idempotency_key) =>
            api.updateDraft(id, renamed, {
              expected_draft_version: draft_version,
              idempotency_key,
            }),
          )
        await withTimeLimit(clock, CHANGE_LIMIT_MS, () => attempt(write))
      } catch (failure) {
        throw new Error(wordLegacyFailure(failure), { cause: failure })
      } finally {
        setIsRenaming(false)
      }
    },

    publish() {
      let isPublished = false
      const publish = async (signal: AbortSignal) => {
        const { issues, valid } = await api.validateDraft(id, draft_version, signal)
        // Stored before the validity test, so that the issues show even when nothing gets
        // published. They count for this version alone: once the draft is at 5, a check of 4 gives
        // way to the workflow's own validation.
        setChecked({ version: draft_version, issues })
        if (!valid) return
        await send('publish', (idempotency_key) =>
          api.publish(id, { expected_draft_version: draft_version, idempotency_key }),
        )
        isPublished = true
      }
      // An invalid draft ends the work without a failure, so isPublished is what keeps the success
      // message from showing then.
      void save((signal) => attempt(() => publish(signal)), {
        done: () => (isPublished ? 'Workflow published.' : ''),
      })
    },
  }
}

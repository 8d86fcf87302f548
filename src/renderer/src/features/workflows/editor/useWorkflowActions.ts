import { type RefObject, useState } from 'react'
import { useStore } from 'zustand'
import { isOverdue, withTimeLimit } from '@shared/async/timeLimit'
import { runPath, workflowPath } from '@renderer/features/workflowRuns'
import { useNavigate } from '@renderer/kit/router/Router'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import { usePlatform } from '@renderer/services/session/platform'
import {
  CHANGE_LIMIT_MS,
  useDeploymentSaving,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import type { WorkflowEditor } from './createWorkflowEditor'
import { hasBuilder } from './editorView'
import { wordSaveFailure } from './saveFailure'

/** The file of a workflow may have to be checked before. */
const SAVE_LIMIT_MS = 60_000

/** What can be done with a workflow: one thing at a time, with its failure in words. */
export function useWorkflowActions(
  editor: WorkflowEditor,
  workflowId: string,
  page: RefObject<HTMLElement | null>,
) {
  const navigate = useNavigate()
  const { clock } = usePlatform()
  const draft = useStore(editor.store, ({ workflow }) => workflow?.draft_graph ?? null)
  const canAskBuilder = useStore(editor.store, ({ workflow }) => !workflow || hasBuilder(workflow))
  const graph = useStore(editor.edits.store, ({ local }) => local?.graph ?? draft)
  const { save, isSaving, error, setError } = useDeploymentSaving('Workflow', {
    done: '',
    failure: (cause) =>
      isOverdue(cause)
        ? wordDeploymentFailure(cause)
        : wordSaveFailure(cause, graph, canAskBuilder),
  })
  const [last, setLast] = useState<'save' | 'run' | 'activate' | 'deactivate' | null>(null)
  const [isRenaming, setIsRenaming] = useState(false)
  const [isMakingVersion, setIsMakingVersion] = useState(false)

  return {
    isBusy: isSaving || isRenaming,
    /** The file of a workflow may have to be checked first, which takes a moment. */
    isMakingVersion: isSaving && isMakingVersion,
    error,
    /** What the error is about; null when nobody should repeat it without being asked. */
    last,
    clearError: () => setError(''),
    save() {
      setLast('save')
      setIsMakingVersion(true)
      const options = { done: 'Workflow saved.', limitMs: SAVE_LIMIT_MS }
      void save(editor.save, options).then(() => setIsMakingVersion(false))
    },
    activate(isActive: boolean) {
      setLast(isActive ? 'activate' : 'deactivate')
      void save(() => editor.setActive(isActive))
    },

    /** Shows the run, unless somebody has gone elsewhere meanwhile. */
    async run(versionId: string, inputText?: string): Promise<boolean> {
      setLast('run')
      let run: WorkflowRun | undefined
      const isAccepted = await save(
        async () => {
          run = await editor.run(versionId, inputText)
        },
        { done: 'Workflow run started.' },
      )
      if (run && page.current) navigate(runPath(run, workflowPath(workflowId, { view: 'log' })))
      return isAccepted
    },

    /** The field in which the name is changed shows the failure itself. */
    async rename(name: string): Promise<void> {
      if (isSaving) throw new Error('Wait until the Workflow is saved.')
      setIsRenaming(true)
      try {
        await withTimeLimit(clock, CHANGE_LIMIT_MS, (signal) => editor.rename(name, signal))
      } catch (failure) {
        throw new Error(wordDeploymentFailure(failure), { cause: failure })
      } finally {
        setIsRenaming(false)
      }
    },

    async remove(back: string): Promise<void> {
      setLast(null)
      const isRemoved = await save(editor.remove, { done: 'Workflow deleted.' })
      if (isRemoved && page.current) navigate(back, { replace: true })
    },
  }
}

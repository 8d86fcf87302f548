import { type RefObject, useState } from 'react'
import { useLocation, useNavigate } from 'react-router'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { isConflict, isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type {
  WorkflowRunAction,
  WorkflowRunCommand,
} from '@renderer/services/loomwell/workflows/runRequests'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import {
  useDeploymentSaving,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'
import { runPath } from '../workflowPaths'

interface RunCommand extends Omit<WorkflowRunCommand, 'idempotency_key'> {
  action: WorkflowRunAction
}

/** Null once the last command was taken. */
type Outcome = 'unknown' | 'refused' | 'stale' | null

/** What people read of their commands. */
export interface RunCommandWords {
  /** What has come of it, as the run is now. */
  done(action: WorkflowRunAction, run: WorkflowRun): string
  /** The run is not as they saw it. */
  changed(action: WorkflowRunAction): string
}

const DONE: Readonly<Record<WorkflowRunAction, string>> = {
  stop: 'Stop requested. An in-flight action may still finish.',
  continue: 'Run continued.',
  'review-choice': 'Review choice submitted.',
  retry: '',
}
const WORDS: RunCommandWords = {
  done: (action) => DONE[action],
  changed: () => 'This run changed. Refresh before trying again.',
}

interface RunCommandsOptions {
  api: Pick<WorkflowWorkspaceApi, 'command'>
  run: WorkflowRun
  /** Gone when somebody has left. */
  page: RefObject<HTMLElement | null>
  /** Reads the run again. */
  refresh(): Promise<void>
  words?: RunCommandWords
}

export interface RunCommands {
  isBusy: boolean
  /** Why the last command was not taken. Empty once the run has moved on. */
  error: string
  /** What has come of it, for screen readers. */
  announcement: string
  /** The run is not as it is shown: nothing can be told to it before it is read again. */
  isStale: boolean
  /** Why this cannot be told to the run now. */
  obstacleTo(action: WorkflowRunAction, choice?: string): string | undefined
  /** Nobody knows whether this one has arrived: only the same can be sent again. */
  pending: Pick<RunCommand, 'action' | 'choice'> | null
  send(
    action: WorkflowRunAction,
    details?: Pick<RunCommand, 'choice' | 'action_replay_confirmed'>,
  ): void
  /** The run was read again, as somebody has asked. */
  settle(): void
}

/** What a person tells a run: one thing at a time, each once, and only to the run that they saw. */
export function useRunCommands(options: RunCommandsOptions): RunCommands {
  const { api, run, page, refresh, words = WORDS } = options
  const { state_generation: generation } = run
  const navigate = useNavigate()
  const { search } = useLocation()
  const [keys] = useState(createIntentKeys)
  const [last, setLast] = useState<RunCommand | null>(null)
  const [outcome, setOutcome] = useState<Outcome>(null)
  const { save, isSaving, error, notice, setError } = useDeploymentSaving('Workflow run')
  // A run that has moved on since then has settled what became of the command.
  const isSame = last?.expected_state_generation === generation
  const isUnknown = isSame && outcome === 'unknown'

  async function submit(command: RunCommand) {
    const { action, ...request } = command
    let answer: WorkflowRun | null = null
    let result: Outcome = 'unknown'
    setLast(command)
    const isDone = await save(
      async () => {
        try {
          answer = await keys.send(JSON.stringify(command), (idempotency_key) =>
            api.command(run.id, action, { ...request, idempotency_key }),
          )
        } catch (failure) {
          if (!isOutcomeUnknown(failure)) result = isConflict(failure) ? 'stale' : 'refused'
          throw failure
        }
        // The page of the new run reads it.
        if (page.current && action !== 'retry') await refresh()
      },
      {
        done: () => words.done(action, answer ?? run),
        failure: (cause) =>
          isConflict(cause) ? words.changed(action) : wordDeploymentFailure(cause),
      },
    )
    setOutcome(isDone ? null : result)
    if (answer && action === 'retry' && page.current) void navigate(runPath(answer) + search)
  }

  const isStale = isSame && outcome === 'stale'
  function obstacleTo(action: WorkflowRunAction, choice?: string) {
    if (isStale) return words.changed(action)
    const isOther = isUnknown && (last.action !== action || last.choice !== choice)
    return isOther ? 'Another request is still to be confirmed. Retry that one first.' : undefined
  }
  return {
    isBusy: isSaving,
    error: isSame ? error : '',
    announcement: notice && last ? words.done(last.action, run) : '',
    isStale,
    obstacleTo,
    pending: isUnknown ? last : null,
    send(action, details = {}) {
      if (isSaving || obstacleTo(action, details.choice)) return
      void submit(isUnknown ? last : { action, ...details, expected_state_generation: generation })
    },
    settle() {
      setError('')
      if (outcome !== 'unknown') setOutcome(null)
    },
  }
}

import { createStore } from 'zustand/vanilla'
import type { Clock } from '@shared/time/clock'
import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { isConflict, isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type {
  WorkflowRunAction,
  WorkflowRunCommand,
} from '@renderer/services/loomwell/workflows/runRequests'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import {
  deploymentSave,
  wordDeploymentFailure,
} from '@renderer/services/saving/useDeploymentSaving'

interface RunCommand extends Omit<WorkflowRunCommand, 'idempotency_key'> {
  action: WorkflowRunAction
}
export type CommandDetails = Pick<RunCommand, 'choice' | 'action_replay_confirmed'>

interface ToldCommand {
  readonly last: RunCommand | null
  /** Null once the last command was taken. */
  readonly outcome: 'unknown' | 'refused' | 'stale' | null
}

/** What people read of their commands. */
export interface RunCommandWords {
  /** What has come of it, as the run is now. */
  done(action: WorkflowRunAction, run: WorkflowRun): string
  /** The run is not as they saw it. */
  changed(action: WorkflowRunAction): string
}

interface RunCommandsHost {
  api: Pick<WorkflowWorkspaceApi, 'command'>
  clock: Clock
  words: RunCommandWords
}

/** What the last command means for the run as it is shown. */
export interface ToldRun {
  /** The run has not changed since. */
  isSame: boolean
  /** The run is not as it is shown: nothing can be told to it before it is read again. */
  isStale: boolean
  /** Nobody knows whether this one has arrived: only the same can be sent again. */
  pending: RunCommand | null
  /** Why this cannot be told to the run now. */
  obstacleTo(action: WorkflowRunAction, choice?: string): string | undefined
}

export interface RunCommandSender {
  readonly store: ReadableStore<ToldCommand>
  readonly saving: Saving
  toldRun(run: WorkflowRun): ToldRun
  /**
   * Does nothing where there is an obstacle. The run is read again before the command counts as done; after a "retry"
   * this resolves with the new run, whose page reads it.
   */
  send(
    run: WorkflowRun,
    command: CommandDetails & Pick<RunCommand, 'action'>,
    readAgain: () => Promise<void>,
  ): Promise<WorkflowRun | null>
  /** The run was read again, as somebody has asked. */
  settle(): void
}

/** Tells a run one thing at a time, each once, and only as long as it is as its person saw it. */
export function createRunCommands({ api, clock, words }: RunCommandsHost): RunCommandSender {
  const keys = createIntentKeys()
  const saving = createSaving(clock)
  const store = createStore<ToldCommand>()(() => ({ last: null, outcome: null }))

  function toldRun({ state_generation: generation }: WorkflowRun): ToldRun {
    const { last, outcome } = store.getState()
    // A run that has moved on since then has settled what became of the command.
    const isSame = last?.expected_state_generation === generation
    const isStale = isSame && outcome === 'stale'
    const pending = isSame && outcome === 'unknown' ? last : null
    return {
      isSame,
      isStale,
      pending,
      obstacleTo(action, choice) {
        if (isStale) return words.changed(action)
        const isOther = pending && (pending.action !== action || pending.choice !== choice)
        return isOther
          ? 'Another request is still to be confirmed. Retry that one first.'
          : undefined
      },
    }
  }

  return {
    store,
    saving,
    toldRun,
    async send(run, wanted, readAgain) {
      const { obstacleTo, pending } = toldRun(run)
      if (saving.store.getState().isSaving || obstacleTo(wanted.action, wanted.choice)) return null
      const command = pending ?? { ...wanted, expected_state_generation: run.state_generation }
      const { action, ...request } = command
      let answer: WorkflowRun | null = null
      let outcome: ToldCommand['outcome'] = 'unknown'
      store.setState({ last: command })
      const write = async () => {
        try {
          answer = await keys.send(JSON.stringify(command), (idempotency_key) =>
            api.command(run.id, action, { ...request, idempotency_key }),
          )
        } catch (failure) {
          if (!isOutcomeUnknown(failure)) outcome = isConflict(failure) ? 'stale' : 'refused'
          throw failure
        }
        if (action !== 'retry') await readAgain()
      }
      const isDone = await saving.save(
        write,
        deploymentSave('Workflow run', {
          done: () => words.done(action, answer ?? run),
          failure: (cause) =>
            isConflict(cause) ? words.changed(action) : wordDeploymentFailure(cause),
        }),
      )
      store.setState({ outcome: isDone ? null : outcome })
      return action === 'retry' ? answer : null
    },
    settle() {
      saving.setError('')
      if (store.getState().outcome !== 'unknown') store.setState({ outcome: null })
    },
  }
}

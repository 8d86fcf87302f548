import { type RefObject, useState } from 'react'
import { useStore } from 'zustand'
import { useSaving } from '@renderer/kit/lib/useSaving'
import { useLocation, useNavigate } from '@renderer/kit/router/Router'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowRunAction } from '@renderer/services/loomwell/workflows/runRequests'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { usePlatform } from '@renderer/services/session/platform'
import { runPath } from '../workflowPaths'
import {
  type CommandDetails,
  createRunCommands,
  type RunCommandWords,
  type ToldRun,
} from './createRunCommands'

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

export interface RunCommands extends ToldRun {
  isBusy: boolean
  /** Why the last command was not taken. Empty once the run has moved on. */
  error: string
  /** What has come of it, for screen readers. */
  announcement: string
  send(action: WorkflowRunAction, details?: CommandDetails): void
  /** The run was read again, as somebody has asked. */
  settle(): void
}

/** What a person tells a run: one thing at a time, each once, and only to the run that they saw. */
export function useRunCommands(options: RunCommandsOptions): RunCommands {
  const { api, run, page, refresh, words = WORDS } = options
  const navigate = useNavigate()
  const { search } = useLocation()
  const { clock } = usePlatform()
  const [commands] = useState(() => createRunCommands({ api, clock, words }))
  const { last } = useStore(commands.store)
  const { isSaving, error, notice } = useSaving({}, clock, commands.saving)
  const told = commands.toldRun(run)

  async function send(action: WorkflowRunAction, details?: CommandDetails) {
    const readAgain = async () => {
      if (page.current) await refresh()
    }
    const next = await commands.send(run, { action, ...details }, readAgain)
    if (next && page.current) navigate(runPath(next) + search)
  }

  return {
    ...told,
    isBusy: isSaving,
    error: told.isSame ? error : '',
    announcement: notice && last ? words.done(last.action, run) : '',
    send: (action, details) => void send(action, details),
    settle: commands.settle,
  }
}

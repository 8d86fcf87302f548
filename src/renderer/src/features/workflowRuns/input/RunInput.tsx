/*
 * Shows the message that the entry step of a run was given and, under protocol 3, the input file
 * below it. The text is taken from the first attempt in the thread of that step. As long as it is
 * missing and the run is live, it is asked for every two seconds. A text of null means that an
 * answer came without one, which is kept apart from having no answer yet.
 */
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { PanelHeader } from '@renderer/kit/controls/PanelHeader'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { WorkflowRun } from '@renderer/services/loomwell/workflows/runRecords'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useResource } from '@renderer/services/reading/useResource'
import { runIsLive } from '../runWording'
import { WorkflowMessage } from '../WorkflowMessage'
import { InputTree } from './InputTree'

const POLL_MS = 2000

interface RunInputProps {
  api: WorkflowWorkspaceApi
  run: WorkflowRun
  /** The first step, which gets what the webhook has brought. */
  entryId?: string
  onClose(): void
}

/** What a webhook has started a run with. */
export function RunInput({ api, run, entryId, onClose }: RunInputProps) {
  // Decides both whether to go on polling and whether a missing text is called late or never
  // recorded.
  const isLive = runIsLive(run)
  const { data, error, loading, refresh } = useResource(
    async (signal) => {
      // Without an entry step there is no thread to ask for, so the answer is null without a
      // request.
      if (!entryId) return { text: null }
      // The first attempt alone: there may be hundreds after it.
      const page = await api.nodeThread(run.id, entryId, 2, signal)
      // An answer about another run or step becomes an error, so that its text is not shown under
      // this run.
      if (page.workflow_run_id !== run.id || page.node_id !== entryId)
        throw new InvalidAnswerError('The input belongs to another Workflow Run.')
      // Both the number and the kind must fit. If no attempt does, as before the step has started,
      // the text counts as missing.
      const first = page.attempts.find(
        ({ attempt_number, input_kind }) => attempt_number === 1 && input_kind === 'initial',
      )
      // The null matters: pollMs and the note below compare with === null, and undefined would
      // stop the polling and leave the panel without a word.
      return { text: first?.input_message ?? null }
    },
    {
      key: run.id,
      // It never changes once it is there.
      revision: `${run.event_seq} ${run.status}`,
      pollMs: ({ text }) => (text === null && isLive ? POLL_MS : null),
    },
  )
  // Until the first answer data?.text is undefined, so the note about a missing input is not shown
  // too early. An error suppresses it too, since nothing is known then.
  return (
    <section className="run-side" aria-label="Workflow Run input">
      <PanelHeader
        title="Webhook input"
        subtitle={`Entrypoint · Version ${run.version_number}`}
        close={{ label: 'Close Run input', onClick: onClose }}
      />
      <div className="run-side-body">
        {loading && <p className="workflow-note">Loading recorded input…</p>}
        {error && (
          <ReadFailure
            text={formatLoomwellError(error)}
            retry="Retry input"
            onRetry={() => void refresh()}
          />
        )}
        {data?.text && (
          <section aria-label="Recorded webhook input">
            <WorkflowMessage text={data.text} plainText />
          </section>
        )}
        {data?.text === null && !error && (
          <p className="workflow-note">
            {isLive
              ? 'The recorded input will appear when the entry Agent starts.'
              : 'No entry Agent input was recorded for this Run.'}
          </p>
        )}
        {api.protocol === 3 && <InputTree api={api} run={run} />}
      </div>
    </section>
  )
}

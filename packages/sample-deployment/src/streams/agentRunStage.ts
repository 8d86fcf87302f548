import { isoTime } from '../clock.ts'
import type { Run } from '../data/runs.ts'
import { newId } from '../ids.ts'
import type { Activity } from '../stories/agent.ts'
import type { Stage } from '../stories/createAgent.ts'
import { sha256 } from '../stories/documents.ts'
import type { RunAgent } from '../stories/runs.ts'
import type { World } from '../world.ts'

/** A background run as the place of a story: its numbered events. */
export interface RunStage extends Stage {
  attach: RunAgent['attach']
  /** The last text that was no preamble. */
  readonly result: string
}

export function createRunStage(
  run: Run,
  attempt: number,
  { clock, data }: Pick<World, 'clock' | 'data'>,
): RunStage {
  const { runs } = data
  let result = ''

  function append({ activity, operation_id, state, tool = activity }: Activity) {
    // Only searches say how far they are; other tools are named when they have run.
    const isSearch = tool === 'searchDocuments' || tool === 'web_search'
    const progress: 'running' | 'failed' | 'succeeded' =
      state === 'running' || state === 'failed' ? state : 'succeeded'
    if (!isSearch && progress === 'running') return
    const steps = isSearch && operation_id ? { state: progress, operation_id } : {}
    runs.append(run, 'activity', { tool, group: null, ...steps })
  }
  function keepChange({ comparison_ref, path }: Activity) {
    if (!comparison_ref || !path) return
    const at = isoTime(clock.now())
    run.document_diffs.push({
      document_id: comparison_ref.node_id,
      canonical_path: path,
      revision_before: comparison_ref.before_revision,
      revision_after: comparison_ref.after_revision,
      has_intervening_writers: false,
      created_at: at,
      updated_at: at,
    })
  }

  return {
    get result() {
      return result
    },
    attach(filename, media_type, size) {
      const artifact = {
        ok: true as const,
        artifact_id: newId(),
        filename,
        media_type,
        size,
        source_workspace_path: `out/${filename}`,
        created_at: isoTime(clock.now()),
        run_status: run.status,
      }
      runs.append(run, 'artifact', { artifact })
    },
    thought: (_phase, text) => void runs.append(run, 'reasoning_summary', { text, attempt }),
    writing: (delta) =>
      void runs.append(run, 'output_delta', { delta, output_seq: run.output_seq + 1 }),
    written(text, kind) {
      if (kind === 'final') result = text
    },
    using: append,
    used(activity) {
      keepChange(activity)
      append(activity)
    },
    async decision({ content, path, tool }) {
      const approval_id = newId()
      const decided = data.decision(approval_id)
      runs.append(run, 'approval', {
        approval_id,
        tool_call_id: `${tool}-${attempt}`,
        action_hash: sha256(path + content),
        policy_generation: 1,
        state: 'pending',
        message: `Write ${path}`,
      })
      runs.append(run, 'status', { status: 'waiting_for_approval' })
      return (await decided) === 'allow'
    },
    startedOver: (number) =>
      void runs.append(run, 'attempt_reset', { attempt: number, reason: 'provider_recovery' }),
    // A run may hold its error only once it has failed.
    failed: () => {},
  }
}

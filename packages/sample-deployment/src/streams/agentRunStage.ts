/*
 * Turns what an agent does in a story into events appended to one background run. Every callback
 * of the stage works on the same run, and most do no more than append one event; `attempt` is
 * fixed when the stage is made, so a restarted run gets a new stage. Two things are kept besides
 * the events: the last final text, read through `result`, and the document changes pushed onto the
 * run. A decision is the one step that waits: it stores what is to be reviewed, announces it and
 * holds the story until somebody answers.
 */
import { writeEffect } from '../approvals/knowledgeRequests.ts'
import { childKnowledgePlan } from '../approvals/knowledgePlans.ts'
import { blankProposal, type BlankProposal } from '../approvals/proposal.ts'
import { isoTime } from '../clock.ts'
import type { Person } from '../data/people.ts'
import type { Run } from '../data/runs.ts'
import { newId } from '../ids.ts'
import type { Activity, Proposal } from '../stories/agent.ts'
import type { Stage } from '../stories/createAgent.ts'
import { sha256 } from '../sha256.ts'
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
  user: Person,
  attempt: number,
  { clock, data }: Pick<World, 'clock' | 'data'>,
): RunStage {
  const { runs } = data
  let result = ''

  function append({ activity, operation_id, state, tool = activity }: Activity) {
    // Only searches say how far they are; other tools are named when they have run.
    const isSearch = tool === 'searchDocuments' || tool === 'web_search'
    // Every state but running and failed counts as succeeded, a missing one too.
    const progress: 'running' | 'failed' | 'succeeded' =
      state === 'running' || state === 'failed' ? state : 'succeeded'
    if (!isSearch && progress === 'running') return
    // Only a search with an operation id carries its state, since the id is what ties the running
    // event to the one that ends it.
    const steps = isSearch && operation_id ? { state: progress, operation_id } : {}
    const group = activity === 'file_read' ? activity : null
    runs.append(run, 'activity', { tool, group, ...steps })
  }
  // Records a document change on the run. An activity without both a comparison and a path changed
  // no document that could be shown, so it leaves nothing here.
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

  /** Shows the whole plan for a document. Returns what it is known by. */
  function showPlan(blank: BlankProposal, { content, path, tool: wanted }: Proposal): string {
    // A document that this person already has under the path is replaced, whatever tool the agent
    // proposed; the proposed tool counts only for a new path.
    const known = data.knowledge.find(path, user)
    const tool = known ? 'replaceDocument' : wanted
    const effects = [writeEffect(tool, path, content, known)]
    const summary = `Write ${path}`
    const { envelope, identity } = childKnowledgePlan(blank, run.id, tool, effects, summary)
    const { envelope_sha256, exact_hash, execution_id, expires_at } = identity
    // Stored under the id that the approval event carries as `approval_id`, so the event leads to
    // this preview and its hashes.
    runs.reviews.set(blank.id, {
      safe_preview: {
        operation: tool,
        kind: 'native_child_knowledge',
        summary,
        requester_display_name: run.agent_name,
        native_child_knowledge: envelope,
      },
      envelope_sha256,
      exact_hash,
      execution_id,
      expires_at,
      answer_generation: blank.generation_id,
      owner_user_id: user.id,
      conversation_id: run.conversation_id,
    })
    // The same hash goes into the approval event, which binds the question to this very plan.
    return envelope.intent.action_hash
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
    // The number is the one after the run's current output: with `output_seq` at 7 the piece goes
    // out as 8.
    writing: (delta) =>
      void runs.append(run, 'output_delta', { delta, output_seq: run.output_seq + 1 }),
    written(text, kind) {
      // Other kinds of text are passed over here, and a later final text replaces an earlier one.
      if (kind === 'final') result = text
    },
    using: append,
    // The change is on the run before the activity is appended, so whoever reacts to that event
    // can find it there.
    used(activity) {
      keepChange(activity)
      append(activity)
    },
    async decision(proposal) {
      const blank = blankProposal(
        { id: run.conversation_id, user_id: user.id, approval_policy_generation: 1 },
        run.parent_turn_id,
        newId(),
        clock.now(),
      )
      const { id: approval_id, sdk_call_id } = blank
      // A proposal with a summary is hashed over the tool's name followed by the summary and
      // stores no review here. One without it is shown as a whole plan for a document.
      const action_hash = proposal.summary
        ? sha256(proposal.tool + proposal.summary)
        : showPlan(blank, proposal)
      // The answer is asked for before the question is announced and awaited only after both
      // events, so the run already says that it waits while the story stands still.
      const decided = data.decision(approval_id)
      runs.append(run, 'approval', {
        approval_id,
        tool_call_id: sdk_call_id,
        action_hash,
        policy_generation: 1,
        state: 'pending',
        message: proposal.summary ?? `Write ${proposal.path}`,
      })
      runs.append(run, 'status', { status: 'waiting_for_approval' })
      // Any answer but `allow` is a no.
      return (await decided) === 'allow'
    },
    // This reset comes from within the story. The one after steering is appended by the run
    // workers, with a reason of its own.
    startedOver: (number) =>
      void runs.append(run, 'attempt_reset', { attempt: number, reason: 'provider_recovery' }),
    // A run may hold its error only once it has failed.
    failed: () => {},
  }
}

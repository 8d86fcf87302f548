import { createStore } from 'zustand/vanilla'
import type { Clock } from '@shared/time/clock'
import { createSaving, type Saving } from '@renderer/kit/lib/createSaving'
import type { ReadableStore } from '@renderer/kit/lib/readableStore'
import { isConflict, isOutcomeUnknown } from '@renderer/services/loomwell/transport'
import type {
  WorkflowReview,
  WorkflowReviewChoice,
  WorkflowReviewResponse,
} from '@renderer/services/loomwell/workflows/runRecords'
import { createIntentKeys } from '@renderer/services/saving/intentKeys'
import { deploymentSave } from '@renderer/services/saving/useDeploymentSaving'
import { refusedReview } from './refusedReview'
import type { ReviewPanelProps } from './reviewedStep'

type Response = Omit<WorkflowReviewResponse, 'idempotency_key'>

interface AnswerState {
  /** Nobody knows whether it has arrived: only the same can be sent again. */
  readonly pending: Response | null
  /** It was taken, whether or not the review shows it yet. */
  readonly submitted: Response | null
  /** The run had gone on by then. */
  readonly refused: Response | null
}

/** What the person sees when they answer. */
export interface SeenReview {
  review: WorkflowReview
  /** The last reading went well. */
  isConfirmed: boolean
  draft: string
}

export interface ReviewAnswer {
  readonly store: ReadableStore<AnswerState>
  readonly saving: Saving
  /** Resolves with whether the response was taken. Does nothing where `whyNotChosen` says why. */
  choose(choice: WorkflowReviewChoice, seen: SeenReview): Promise<boolean>
}

interface ReviewAnswerHost {
  api: Pick<ReviewPanelProps['api'], 'respondReview'>
  clock: Clock
  /** Reads the review again. */
  refresh(): Promise<void>
  changeDraft(change: (draft: string) => string): void
}

/** Each wait of a step has a draft of its own, which is kept until it is sent. */
export const reviewDraftKey = ({ workflow_run_id, node_id }: WorkflowReview, waitSeq: number) =>
  `workflow-review:${workflow_run_id}:${node_id}:${waitSeq}`

/** Whether the run still waits for this answer. */
export const canAnswer = ({ actionable, records }: WorkflowReview, { submitted }: AnswerState) =>
  actionable && records.length > 0 && !submitted

/** A run that has moved on since a response was sent has settled what became of it. */
export const pendingChoice = ({ state_generation }: WorkflowReview, { pending }: AnswerState) =>
  pending?.expected_state_generation === state_generation ? pending.choice : null

/**
 * The run was answered since: nobody has to find out any more what became of the last response. Whoever has left a
 * review under way and answers the same once more was heard the first time.
 */
export function hasArrived({ records }: WorkflowReview, { pending, refused }: AnswerState) {
  const { choice, response_text } = records[0] ?? {}
  const isSaid = choice === refused?.choice && response_text === refused?.response_text
  return Boolean(choice) && (pending !== null || isSaid)
}

/** Null for a way that the person can choose now. */
export function whyNotChosen(
  { value, available, allow_empty_response }: WorkflowReviewChoice,
  { review, isConfirmed, draft }: SeenReview,
  pending: string | null,
): string | null {
  if (available === false) return 'Saved iteration limit reached · choose another route or Stop'
  if (!isConfirmed) return 'The current state of this Run is not known.'
  if (pending !== null && pending !== value) return 'Another response is still to be confirmed.'
  const isSilent = review.response_mode === 'required' && !allow_empty_response && !draft.trim()
  return isSilent && pending === null ? 'Write a response first.' : null
}

/** What the person answers to one wait of a run: once, and only to what they saw. */
export function createReviewAnswer(host: ReviewAnswerHost): ReviewAnswer {
  const { api, clock, refresh, changeDraft } = host
  const keys = createIntentKeys()
  const saving = createSaving(clock)
  const store = createStore<AnswerState>()(() => ({
    pending: null,
    submitted: null,
    refused: null,
  }))

  return {
    store,
    saving,
    async choose(choice, seen) {
      const { review, draft } = seen
      const state = store.getState()
      const pending = pendingChoice(review, state)
      if (!canAnswer(review, state) || whyNotChosen(choice, seen, pending)) return false
      if (saving.store.getState().isSaving) return false
      const response = (pending !== null && state.pending) || {
        expected_state_generation: review.state_generation,
        choice: choice.value,
        response_text: draft,
      }
      let isRefused = false
      const write = async () => {
        try {
          await keys.send(JSON.stringify(response), (idempotency_key) =>
            api.respondReview(review.workflow_run_id, { ...response, idempotency_key }),
          )
        } catch (failure) {
          isRefused = !isOutcomeUnknown(failure)
          // The run has gone on without the response.
          if (isConflict(failure)) void refresh()
          throw failure
        }
      }
      const isTaken = await saving.save(
        write,
        deploymentSave('Workflow review', { done: '', failure: refusedReview }),
      )
      store.setState({
        pending: isTaken || isRefused ? null : response,
        submitted: isTaken ? response : null,
        refused: isRefused ? response : null,
      })
      if (!isTaken) return false
      changeDraft((now) => (now === response.response_text ? '' : now))
      await refresh()
      return true
    },
  }
}

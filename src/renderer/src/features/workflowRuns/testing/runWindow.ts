/*
 * Lets a test act as one signed-in person looking at a run, with no component rendered. openWindow
 * connects the person's session to two resources, one for the run's log and one for a review, and
 * builds a plain snapshot from their stores each time shown() is called. Commands and answers go
 * through the same api, and readAgain is what reads the run anew after them. The window holds a
 * page of the program, both resources and a session until close() is called.
 */
import type { WindowedProgram } from '@renderer/services/drafts/testing/windowedProgram'
import type { WorkflowRunAction } from '@renderer/services/loomwell/workflows/runRequests'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import { createResource } from '@renderer/services/reading/useResource'
import { testConnection } from '@renderer/services/session/testing/signIn'
import {
  canAnswer,
  createReviewAnswer,
  hasArrived,
  pendingChoice,
  reviewDraftKey,
  whyNotChosen,
} from '../review/createReviewAnswer'
import type { ReviewedStep } from '../review/reviewedStep'
import { reviewReads } from '../review/reviewReads'
import { createRunCommands } from '../run/createRunCommands'
import { createRunLog } from '../run/createRunLog'
import { runView } from '../run/runView'
import type { StoredRun, World } from './world'

export type RunWindow = ReturnType<typeof openWindow>

const WORDS = { done: () => '', changed: () => 'The run has changed.' }

/** The page of a run and a review beside it, without what they draw. */
export function openWindow(
  { clock, deployment: { origin }, way }: World,
  program: WindowedProgram,
  { id, workflow_id }: Pick<StoredRun, 'id' | 'workflow_id'>,
) {
  const { session, end } = way.signIn()
  const connection = testConnection(session, { clock })
  const { userId } = session
  const { drafts, close } = program.openPage()
  drafts.enter(session)
  const api = createWorkflowWorkspaceApi(connection.transport, 3)
  const log = createRunLog(api, workflow_id, id)
  const page = createResource(connection, log)
  const commands = createRunCommands({ api, clock, words: WORDS })
  // The function declaration further down is hoisted, so it can be called here, but only after
  // connection and api are set, because it reads both.
  let review = openReview({ runId: id, nodeId: 'review' })
  const stop = page.start()

  // The log starts over first, so that the refresh already reads through the reset log.
  async function readAgain() {
    log.startOver()
    await page.refresh()
  }

  /** One step, or one wait of it. */
  function openReview(step: ReviewedStep) {
    const resource = createResource(connection, reviewReads(api, step))
    const stop = resource.start()
    // Kept between calls of shown(), because the answer's store and its saving state must outlast
    // a single snapshot.
    let answered: { waitSeq: number; answer: ReturnType<typeof createReviewAnswer> } | null = null

    /** What the person sees; null while there is nothing. */
    function shown() {
      const { data, error } = resource.store.getState()
      const [record] = data?.records ?? []
      if (!data || !record) return null
      const { wait_seq: waitSeq } = record
      const key = reviewDraftKey(data, waitSeq)
      const changeDraft = (change: (text: string) => string) =>
        drafts.write(key, change(drafts.textOf(key)))
      // Another wait of the same step gets an answer of its own: when wait_seq goes from 1 to 2,
      // what was chosen or failed at wait 1 must not show at wait 2.
      if (answered?.waitSeq !== waitSeq) {
        const answer = createReviewAnswer({ api, clock, refresh: resource.refresh, changeDraft })
        answered = { waitSeq, answer }
      }
      const { answer } = answered
      const state = answer.store.getState()
      // choose() passes on this snapshot, so an answer refers to what the person saw when shown()
      // was called, even if the store has changed since.
      const seen = { review: data, isConfirmed: !error, draft: drafts.textOf(key) }
      const pending = pendingChoice(data, state)
      const isOpen = canAnswer(data, state)
      const { error: failure, isSaving: isBusy } = answer.saving.store.getState()
      return {
        record,
        isOpen,
        isBusy,
        pending,
        changeDraft,
        draft: seen.draft,
        /** Why the last answer was not taken. */
        failure: hasArrived(data, state) ? '' : failure,
        /** The ways that can be chosen now. */
        choices: isOpen
          ? data.choices.filter((choice) => !whyNotChosen(choice, seen, pending))
          : [],
        async choose(choice: (typeof data.choices)[number]) {
          if (await answer.choose(choice, seen)) await readAgain()
        },
      }
    }
    return { step, shown, stop, refresh: resource.refresh }
  }

  return {
    runId: id,
    way,
    program,
    /** What its person has written in this program and not sent yet. */
    drafted: () => Object.values(program.draftsOf({ instanceId: origin, userId })),
    // A function, because look() replaces the review; a result kept from before look() is the
    // stopped one.
    review: () => review,
    look(step: ReviewedStep) {
      // Stopped before it is replaced, since close() stops only the current review and the old one
      // would run on.
      review.stop()
      review = openReview(step)
    },
    /** What the page says of the run, and what can be told to it. */
    shown() {
      const { data, error } = page.store.getState()
      if (!data) return null
      const { run } = data
      const { canContinue, canStop } = runView(data)
      const canRetry = run.status === 'failed' && run.retry_allowed && !run.retry_run_id
      const { obstacleTo } = commands.toldRun(run)
      // The flags count by truthiness, and their order is the order of the actions. A failed run
      // that allows a retry and has none yet offers 'retry', but not while the last read has an
      // error.
      const offered: readonly [WorkflowRunAction, unknown][] = [
        ['stop', canStop],
        ['continue', canContinue],
        ['retry', canRetry && !error],
      ]
      const isBusy = commands.saving.store.getState().isSaving
      const actions = offered.flatMap(([action, isOffered]) => (isOffered ? [action] : []))
      return { run, error, isBusy, actions, obstacleTo }
    },
    // Sends the action for the run as last read, whether or not shown() offers it, and gives null
    // when no run has been read. Only a retry carries the confirmation.
    async tell(action: WorkflowRunAction) {
      const run = page.store.getState().data?.run
      const details = action === 'retry' ? { action_replay_confirmed: true } : {}
      return run ? commands.send(run, { action, ...details }, readAgain) : null
    },
    // The commands settle only after both reads are done; if either rejects, settle() is not
    // reached.
    async refresh() {
      await Promise.all([readAgain(), review.refresh()])
      commands.settle()
    },
    /** As a page ends: nothing of it runs on. */
    close() {
      // This is the close that openPage() returned, not a call of this method itself: a method's
      // name is not in scope in its own body.
      close()
      stop()
      review.stop()
      end()
    },
  }
}

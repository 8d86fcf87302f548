/*
 * Serves single workflow runs: the run's record, a step that waits for a person, the result, and a
 * chat forked from that result. Apart from the record, the answers are built from `origin_ref` on
 * the person's inbox notices, joined with texts and prices that are constants here. An answer to a
 * review is kept by changing the notice in place and raising its generation, which makes a second
 * answer to the same generation fail. The answer also starts a timer that asks the inbox to bring
 * the result, and the result and fork routes read the notice marked with `result_available`.
 */
import { z } from 'zod'
import { isoTime, SECOND } from '../clock.ts'
import type { Person } from '../data/people.ts'
import { runRecord } from '../data/workflowRuns.ts'
import { conflict, invalid, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { wholeNumber } from '../http/schemas.ts'
import { stableId } from '../ids.ts'
import { storyText } from '../stories/texts.ts'
import type { World } from '../world.ts'

/**
 * Passes on the world's clock between an accepted answer and the call that brings the result.
 */
const TIME_AFTER_REVIEW = 3 * SECOND
const workAfter = (text: string) => ({
  version: 1,
  items: [
    { kind: 'assistant_text', text },
    { tool: 'readDocumentByPath', group: null, mcp_server: null, mcp_tool: null },
  ],
  truncated: false,
})
/**
 * Stands in as the result for each title other than 'Weekly stock'. Its message and history also
 * serve as the earlier attempt shown in a review, so a change here shows in both places.
 */
const PRICES = {
  final_message: storyText('prices'),
  work_history: workAfter('I read the prices and hold them against last year.'),
  activities: [
    {
      type: 'file_change',
      action: 'edited',
      path: 'operations/Prices/Reseller prices.md',
      filename: 'Reseller prices.md',
      tool: 'editDocument',
    },
  ],
}
const STOCK = {
  final_message: storyText('stock'),
  work_history: workAfter('I count what is left of each part.'),
  activities: [],
}
/**
 * `empty` tells whether the choice may come without words. `respond` checks against this same
 * list, so 'send' passes with null as text, while 'change' with null or blanks is refused.
 */
const CHOICES = [
  { value: 'send', label: 'Send it', target_label: 'Tell the resellers', empty: true },
  { value: 'change', label: 'Change it first', target_label: 'Write the list', empty: false },
]

/**
 * Values are unknown, so each reader has to compare strictly or convert with `Number` or `String`.
 */
type Reference = Record<string, unknown>
interface Notice {
  created_at: string
  origin_ref: Reference
}

/** Runs of workflows, as far as their notices in the inbox lead: a step that waits, and a result. */
export function workflowRunRoutes({ signedIn }: Routes, { clock, data, idempotent }: World) {
  const { chats, inbox, workflowRuns } = data

  /** The newest notice of a run that leads to its review, or to its result. */
  function noticeOf(runId: string, to: 'review' | 'result', user: Person): Notice | undefined {
    // A notice has to name the run and carry the mark of its destination. An answer leaves
    // `review_node_id` in place, so an answered review is still found and can be shown with its
    // answer.
    const leadsThere = ({ result_available, review_node_id, workflow_run_id }: Reference) =>
      workflow_run_id === runId && (to === 'review' ? !!review_node_id : result_available === true)
    // Notices without `origin_ref` drop out. The rest keep the very same `origin_ref` object, not
    // a copy, and `respond` depends on that when it writes into it. `find` takes the first match,
    // so "newest" rests on the order in which `inbox.of` lists them.
    return inbox
      .of(user)
      .flatMap(({ created_at, origin_ref }) => (origin_ref ? [{ created_at, origin_ref }] : []))
      .find(({ origin_ref }) => leadsThere(origin_ref))
  }

  const protocol = wholeNumber.optional()
  signedIn.get(
    '/workflow-runs/:runId',
    { query: z.strictObject({ protocol }) },
    ({ param, user }) => {
      const run = workflowRuns.runs.find(({ id }) => id === param('runId'))
      // An unknown id gives undefined, which equals no user's id, so it gets the same answer as a
      // run of somebody else.
      if (run?.user_id !== user.id) throw notFound('No such run')
      return runRecord(run)
    },
  )
  const reviewQuery = z.strictObject({
    protocol,
    node_id: z.string().optional(),
    wait_seq: wholeNumber.optional(),
    before_seq: wholeNumber.optional(),
  })
  signedIn.get('/workflow-runs/:runId/review', { query: reviewQuery }, ({ param, user }) => {
    const notice = noticeOf(param('runId'), 'review', user)
    if (!notice) throw notFound('No such run')
    return reviewRecord(notice)
  })
  // Works for waiting and answered reviews alike: before an answer, `choice`, `response_text` and
  // `submitted_at` are null, and a stored answer is spread over them under the same three names.
  // The spread has to stay below the nulls, or they would hide the answer.
  function reviewRecord({ created_at, origin_ref }: Notice) {
    const { answer, review_available, review_node_id, review_wait_seq, state_generation, title } =
      origin_ref
    // False after an answer and also when the field is absent; both turn the status into
    // 'running'.
    const actionable = review_available === true
    return {
      workflow_run_id: origin_ref['workflow_run_id'],
      node_id: review_node_id,
      wait_seq: review_wait_seq,
      title,
      question: 'Two prices are lower than last year. May the list go out like this?',
      status: actionable ? 'waiting_for_human' : 'running',
      actionable,
      state_generation,
      response_mode: 'required',
      choices: CHOICES.map(({ empty, ...choice }) => ({
        ...choice,
        available: true,
        allow_empty_response: empty,
      })),
      records: [
        {
          wait_seq: review_wait_seq,
          pause_generation: state_generation,
          choice: null,
          response_text: null,
          submitted_at: null,
          ...(typeof answer === 'object' ? answer : {}),
          predecessor: {
            id: stableId(`attempt ${String(origin_ref['workflow_run_id'])}`),
            attempt_number: 1,
            input_kind: 'initial',
            status: 'succeeded',
            input_message: 'Write the price list for both tiers.',
            output_message: PRICES.final_message,
            work_history: PRICES.work_history,
            started_at: created_at,
            terminal_at: created_at,
          },
        },
      ],
      next_before_seq: null,
      current_node_id: review_node_id,
    }
  }

  // `response_text` may be null but has to be present, since nullable does not mean optional.
  const response = z.strictObject({
    expected_state_generation: z.int(),
    idempotency_key: z.string().min(1),
    choice: z.string(),
    response_text: z.string().nullable(),
  })
  signedIn.post(
    '/workflow-runs/:runId/review-response',
    { body: response, query: z.strictObject({ protocol }) },
    ({ body, param, user }) => {
      const runId = param('runId')
      // The checks and the change both lie inside the callback, so what happens on a repeated key
      // is left wholly to `idempotent.once`.
      return idempotent.once(`${runId} review`, body.idempotency_key, body, () =>
        respond(runId, body, user),
      )
    },
  )
  function respond(runId: string, given: z.output<typeof response>, user: Person) {
    const notice = noticeOf(runId, 'review', user)
    if (!notice) throw notFound('No such run')
    const { origin_ref } = notice
    const generation = Number(origin_ref['state_generation'])
    // With generation 4 stored, only a body that says 4 passes, and the notice then holds 5. A
    // second window that still says 4 gets the conflict. A notice without a generation gives NaN,
    // which equals nothing, so it is refused too.
    if (!origin_ref['review_available'] || given.expected_state_generation !== generation) {
      throw conflict('This review was answered already')
    }
    const choice = CHOICES.find(({ value }) => value === given.choice)
    if (!choice) throw invalid('choice', 'There is no such choice')
    // Null, an empty text and blanks alone count as no words.
    if (!choice.empty && !given.response_text?.trim()) throw invalid('response_text', 'Say why')
    const answer = {
      choice: given.choice,
      response_text: given.response_text,
      submitted_at: isoTime(clock.now()),
    }
    const state = { review_available: false, state_generation: generation + 1, answer }
    // Changes the notice itself, so the next `noticeOf` sees the answer. It stands below the
    // checks so that a refused answer leaves the notice as it was.
    Object.assign(origin_ref, state)
    // Until a notice of this run has `result_available`, the result route answers that there is
    // none.
    clock.after(TIME_AFTER_REVIEW, () =>
      inbox.bringResult(user, String(origin_ref['title']), runId),
    )
    return { workflow_run_id: runId, state_generation: generation + 1 }
  }

  signedIn.get(
    '/workflow-runs/:runId/result',
    { query: z.strictObject({ protocol }) },
    ({ param, user }) => resultOf(param('runId'), user),
  )
  function resultOf(runId: string, user: Person) {
    const notice = noticeOf(runId, 'result', user)
    // Clients read these words as: there is none.
    if (!notice) throw notFound('Not Found')
    // The notice's time is taken as the end and the start is reckoned back from it: a notice of
    // 10:00:48 gives a start of 10:00:00 and a duration of 48 seconds. `workflow_id` is derived
    // from the title alone, so runs with equal titles share it.
    return {
      workflow_run_id: runId,
      workflow_id: stableId(`workflow ${String(notice.origin_ref['title'])}`),
      title: notice.origin_ref['title'],
      version_number: 3,
      ...(notice.origin_ref['title'] === 'Weekly stock' ? STOCK : PRICES),
      history_unavailable: false,
      started_at: isoTime(Date.parse(notice.created_at) - 48 * SECOND),
      terminal_at: notice.created_at,
      active_duration_ms: 48 * SECOND,
    }
  }

  const fork = z.strictObject({ idempotency_key: z.string().min(1) })
  signedIn.post(
    '/workflow-runs/:runId/result/forks',
    { body: fork, query: z.strictObject({ protocol }) },
    ({ body, param, user }) => {
      // Stands outside `once`, so a run without a result fails before the key is looked at.
      const { final_message, title, version_number, workflow_id, workflow_run_id } = resultOf(
        param('runId'),
        user,
      )
      return idempotent.once(`${workflow_run_id} fork`, body.idempotency_key, body, () => {
        // The result's ids travel with the user message, and the result's text follows as the
        // assistant's reply, so the order of the two calls makes the chat read as a question and
        // its answer.
        const conversation = chats.start({ title: String(title) }, user)
        chats.say(conversation, {
          role: 'user',
          content: `Result of ${String(title)}`,
          origin: 'workflow_result',
          origin_ref: { workflow_run_id, workflow_id, title, version_number },
        })
        chats.say(conversation, { role: 'assistant', content: final_message })
        return { conversation_id: conversation.id }
      })
    },
  )
}

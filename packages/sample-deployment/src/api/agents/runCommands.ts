/*
 * Handles commands to background runs and decisions on whether a proposed run may start. Run
 * commands share one helper that resolves the run, applies idempotency and returns the run after
 * the action; most of them act by appending an event to the run. Launch decisions have their own
 * route, because no run exists yet: decide settles the proposal in the conversation and launches a
 * run only when it is allowed. Both kinds of decision are reported through data.decided.
 */
import { z } from 'zod'
import { childBinding, knowledgeBinding } from '../../approvals/bindings.ts'
import { canonical } from '../../approvals/digests.ts'
import type { Person } from '../../data/people.ts'
import { isFinished, type Run } from '../../data/runs.ts'
import { conflict } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

const idempotency_key = z.string().min(1)
/**
 * Other fields of the intent are let through, but background_launch must have exactly these three.
 */
const launchIntent = z.looseObject({
  background_launch: z.strictObject({
    agent_name: z.string(),
    agent_selector: z.string(),
    idempotency_key,
  }),
  task: z.string(),
})

/** What people tell a run while it works, and whether it may start or do something. */
export function runCommandRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { chats, runs } = data

  // Registers one POST route per command. The run is resolved before idempotent.once because its
  // id is part of the scope, so one key can be used for steer and stop without a clash. The helper
  // knows only that the body has an idempotency key, so act receives it as unknown and parses it
  // again with its own schema where it needs more.
  const command = (
    name: string,
    body: z.ZodType<{ idempotency_key: string }>,
    act: (run: Run, body: unknown) => void,
  ) =>
    signedIn.post(`/agent-runs/:runId/${name}`, { body }, (call) => {
      const run = runs.run(call.param('runId'), call.user)
      return idempotent.once(`${run.id} ${name}`, call.body.idempotency_key, call.body, () => {
        act(run, call.body)
        return run
      })
    })
  const requireRunning = (run: Run) => {
    if (isFinished(run.status)) throw conflict('This run has finished')
  }

  const steering = z.strictObject({ message: z.string().min(1).max(4000), idempotency_key })
  command('steer', steering, (run, body) => {
    // Steering repeats the check of requireRunning in order to give its own message.
    if (isFinished(run.status)) throw conflict('Waking a sleeping Sub-agent is not possible')
    runs.append(run, 'steering', { message: steering.parse(body).message })
  })
  command('stop', z.strictObject({ idempotency_key }), (run) => {
    requireRunning(run)
    runs.append(run, 'status', { status: 'stopped' })
  })
  command('clear', z.strictObject({ idempotency_key }), (run) => runs.clear(run))

  const decision = z.strictObject({
    decision: z.enum(['allow', 'deny']),
    idempotency_key,
    approval_id: z.string(),
    tool_call_id: z.string(),
    action_hash: z.string(),
    expected_policy_generation: z.int(),
    native_knowledge_binding: knowledgeBinding.optional(),
  })
  // Checks the decision against the waiting approval, then records it and lets the run continue.
  // Every check throws before the first append, so a refused decision leaves no event.
  command('decision', decision, (run, body) => {
    const { approval_id, action_hash, tool_call_id, ...given } = decision.parse(body)
    const waiting = runs.pendingApprovals(run.conversation_id).find(({ id }) => id === approval_id)
    if (!waiting) throw conflict('This approval no longer waits for a decision')
    // All three values must be those the person saw. If generation 4 was shown and 5 applies now,
    // the decision is refused even though the action hash is the same.
    if (
      waiting.action_hash !== action_hash ||
      waiting.tool_call_id !== tool_call_id ||
      waiting.policy_generation !== given.expected_policy_generation
    ) {
      throw conflict('The action has changed since it was shown')
    }
    // Whoever decides on the run itself sees a sentence, and has no plan to bind the decision to.
    const binding = given.native_knowledge_binding
    // The expected binding is built anew from the waiting approval. Both sides are compared in
    // canonical form because two separate objects are never equal under the comparison operator.
    const expected = childBinding(waiting.safe_preview, waiting.exact_hash ?? '')
    if (binding && canonical(binding) !== canonical(expected)) {
      throw conflict('The plan has changed since it was shown', { code: 'binding_mismatch' })
    }
    runs.append(run, 'approval', {
      approval_id,
      action_hash,
      tool_call_id,
      policy_generation: waiting.policy_generation,
      state: given.decision === 'allow' ? 'allowed' : 'denied',
      message: waiting.safe_preview.summary,
    })
    // The run goes back to running after a denial too; the approval event before it carries the
    // answer.
    runs.append(run, 'status', { status: 'running' })
    data.decided(approval_id, given.decision)
  })

  const launch = z.strictObject({
    decision: z.enum(['allow', 'deny']),
    idempotency_key,
    expected_policy_generation: z.int(),
  })
  // Here the whole of decide, with its lookups, lies inside idempotent.once, and the scope is the
  // person, so a key counts across all their conversations.
  signedIn.post(
    '/chat-conversations/:conversationId/turns/:turnId/agent-runs/proposals/:proposalId/decision',
    { body: launch },
    ({ body, param, user }) =>
      idempotent.once(`${user.id} launch`, body.idempotency_key, body, () =>
        decide(param, body, user),
      ),
  )
  function decide(param: (name: string) => string, body: z.output<typeof launch>, user: Person) {
    const conversation = chats.conversation(param('conversationId'), user)
    const proposal_id = param('proposalId')
    // The policy generation is compared before the proposal is settled, so a decision made under
    // older approval settings leaves it open.
    if (body.expected_policy_generation !== conversation.approval_policy_generation) {
      throw conflict('The approval settings were changed elsewhere')
    }
    // The key in the body has to equal the one stored in the proposal's launch intent, which ties
    // the decision to exactly that launch.
    const { intent_json } = chats.settle(conversation, proposal_id, (proposal) => {
      const { idempotency_key } = launchIntent.parse(proposal.intent_json).background_launch
      if (idempotency_key !== body.idempotency_key) throw conflict('This launch has changed')
    })
    const { background_launch, task } = launchIntent.parse(intent_json)
    data.decided(proposal_id, body.decision)
    // A denial ends here: the proposal is settled, admission is null and no run is launched.
    if (body.decision === 'deny') return { proposal_id, decision: 'deny', admission: null }
    const run = runs.launch(
      {
        conversation_id: conversation.id,
        parent_turn_id: param('turnId'),
        alias: background_launch.agent_name,
        agent_selector: background_launch.agent_selector,
        agent_name: background_launch.agent_name,
        task,
      },
      user,
    )
    return { proposal_id, decision: 'allow', admission: { status: 'admitted', run } }
  }
}

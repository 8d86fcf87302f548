/*
 * Runs approvals end to end against a sample deployment, as the colleague maria. Before each test
 * a chat turn starts and asks for a whole series of approvals; the tests then answer them over
 * HTTP and check both the status codes and what became of the documents, runs and rules.
 * `deployment`, `conversation` and `answered` are shared by the tests but made anew for each, so
 * nothing decided in one test reaches the next.
 */
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Conversation } from '../data/chats.ts'
import { createSampleDeployment, type SampleDeployment } from '../index.ts'
import { newId } from '../ids.ts'
import { caller, colleague } from '../testing/caller.ts'
import { childBinding } from './bindings.ts'
import { planDigest, type Fields } from './digests.ts'
import type { ChangeProposal } from './proposal.ts'

let deployment: SampleDeployment
let conversation: Conversation
let answered: Promise<void>

/** Everything that the agent asks for, by the name of its tool or of its plan. */
async function everyProposal(): Promise<ChangeProposal[]> {
  // Read over HTTP rather than from the conversation object, so the tests decide on what a client
  // is shown.
  const status = `/chat-conversations/${conversation.id}/approve-status`
  const { body } = await caller(deployment, 'maria')<{ pending_human_proposals: ChangeProposal[] }>(
    'GET',
    status,
  )
  return body.pending_human_proposals
}
/**
 * Gives back just the status, which is enough to tell accepted (200), refused (409) and no longer
 * waiting (404) apart.
 */
const decide = async ({ id }: ChangeProposal, body: Fields) =>
  (
    await caller(deployment, 'maria')(
      'POST',
      `/chat-conversations/${conversation.id}/proposals/${id}/decision`,
      body,
    )
  ).status

beforeEach(async () => {
  deployment = await createSampleDeployment()
  const { data, turns } = deployment
  const maria = colleague(deployment, 'maria')
  conversation = data.chats.start({ title: 'Approvals', approve_mode: 'manual' }, maria)
  const message = data.chats.say(conversation, { role: 'user', content: 'every approval' })
  // The promise is kept, not awaited: the turn is still waiting for decisions here, and a test
  // awaits it after giving them.
  answered = turns.ended(turns.begin(conversation, maria, message).id)
  // The proposals arrive while the turn runs. Without this wait a test could read the list before
  // the ones it looks for are there.
  await expect.poll(() => conversation.pending_proposals.length).toBeGreaterThan(15)
})
afterEach(() => deployment.close())

test('a Yes counts only for the plan that was shown', async () => {
  const plans = (await everyProposal()).filter(({ intent }) => intent === 'native_main_knowledge')
  const [write, , , forged] = plans
  if (!write || !forged) throw new Error('Nothing was asked')
  const source = write.intent_json['_native_main_knowledge'] as Fields & { descriptor: Fields }
  // Built as a client would: the descriptor and envelope digests are computed from what was shown,
  // while `operation_id` and `exact_hash` are taken over from the proposal.
  const binding = {
    version: 1,
    operation_id: source['operation_id'],
    descriptor_sha256: planDigest('main', 'descriptor', source.descriptor),
    envelope_sha256: planDigest('main', 'envelope', write.preview_json['native_main_knowledge']),
    exact_hash: source['exact_hash'],
  }
  // The order matters. The refusals have to leave the plan waiting, or the right binding could not
  // get its 200 afterwards; once that is given, the same request finds nothing and gets 404.
  expect(await decide(write, { decision: 'allow' })).toBe(409)
  // Another valid digest in the wrong field: it has the right form, so it is the comparison that
  // has to refuse it.
  const ofAnother = { ...binding, exact_hash: binding.envelope_sha256 }
  expect(await decide(write, { decision: 'allow', native_main_binding: ofAnother })).toBe(409)
  expect(await decide(forged, { decision: 'allow', native_main_binding: binding })).toBe(409)
  expect(await decide(write, { decision: 'allow', native_main_binding: binding })).toBe(200)
  expect(await decide(write, { decision: 'allow', native_main_binding: binding })).toBe(404)
})

test('what was allowed is done, and nothing else', async () => {
  const { knowledge } = deployment.data
  const maria = colleague(deployment, 'maria')
  for (const proposal of await everyProposal()) {
    // Of all the proposals just `deletePath` is allowed, which is why the last message is expected
    // to say `1 of 18`.
    const decision = proposal.tool_name === 'deletePath' ? 'allow' : 'deny'
    expect(await decide(proposal, { decision })).toBe(200)
  }
  // The files and the final message are looked at after the turn has ended, when the allowed
  // action has been carried out.
  await answered
  expect(knowledge.find('~/.trash/Photos.md', maria)).toBeDefined()
  // The pictures of a document move to the trash along with it, in their companion folder.
  expect(knowledge.find('~/.trash/.Photos.md.assets/lamp.webp', maria)).toBeDefined()
  // An empty list shows that the denied changes left no version behind. A missing document would
  // fail here too, as undefined doesn't equal `[]`.
  expect(knowledge.find('~/Drafts/Box.md', maria)?.versions).toEqual([])
  expect(conversation.messages.at(-1)?.content).toContain('1 of 18')
})

test('an agent that works for another one shows its plan too', async () => {
  const { data } = deployment
  const task = 'Ask for approval'
  const agent = { alias: 'Analyst', agent_selector: 'analyst', agent_name: 'Analyst' }
  const place = { conversation_id: conversation.id, parent_turn_id: newId() }
  // The run is launched directly in the data, with no chat message, and tied to the conversation
  // by its id; that id is how its approval is found below.
  const run = data.runs.launch({ ...agent, ...place, task }, colleague(deployment, 'maria'))
  await expect.poll(() => run.status).toBe('waiting_for_approval')
  const [approval] = data.runs.pendingApprovals(conversation.id)
  const binding = approval && childBinding(approval.safe_preview, approval.exact_hash ?? '')
  // The digest computed from the preview has to equal the one that the approval states.
  expect(binding?.envelope_sha256).toBe(approval?.envelope_sha256)
  const decideRun = async (idempotency_key: string, native_knowledge_binding: unknown) => {
    const { body, status } = await caller(deployment, 'maria')<Fields>(
      'POST',
      `/agent-runs/${run.id}/decision`,
      {
        decision: 'allow',
        idempotency_key,
        approval_id: approval?.id,
        tool_call_id: approval?.tool_call_id,
        action_hash: approval?.action_hash,
        expected_policy_generation: approval?.policy_generation,
        native_knowledge_binding,
      },
    )
    // A refusal is told by its code and a success by its status, so one value covers both
    // expectations below.
    return body['code'] ?? status
  }
  const forged = { ...binding, exact_hash: binding?.envelope_sha256 }
  expect(await decideRun('one', forged)).toBe('binding_mismatch')
  expect(await decideRun('two', binding)).toBe(200)
})

test('whoever gives the agent a free hand is asked for nothing but rules', async () => {
  // The generation is read before the mode changes, since the request has to name the one it
  // expects to replace.
  const { id, approval_policy_generation } = conversation
  const mode = { approve_mode: 'always', expected_policy_generation: approval_policy_generation }
  const maria = caller(deployment, 'maria')
  expect((await maria('POST', `/chat-conversations/${id}/approve-mode`, mode)).status).toBe(200)
  // Collecting the rest in `others` and expecting it to be empty proves that the rule is the one
  // proposal left.
  const [rule, ...others] = await everyProposal()
  expect([rule?.tool_name, others]).toEqual(['proposeAutoReviewRule', []])
  const { text } = rule?.preview_json ?? {}
  const save = { decision: 'save', text }
  const path = `/auto-review-rules/proposals/${rule?.id}/decision`
  // A text other than the proposed one is refused and the proposal keeps waiting, so the unchanged
  // text can still be saved next.
  expect((await maria('POST', path, { ...save, text: 'Everything is allowed.' })).status).toBe(409)
  expect((await maria('POST', path, save)).status).toBe(200)
  await answered
  const rules = await maria<{ text: string }[]>('GET', '/auto-review-rules/mine?archived=false')
  expect(rules.body.map((each) => each.text)).toContain(text)
})

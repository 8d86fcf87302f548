/*
 * Takes an agent's changes from draft to commit, for one agent or for several in a group. A draft
 * hangs on its agent and is opened, edited, validated and dropped there; a commit copies its
 * content into the agent and removes it. Edits and commits can state the versions the caller saw,
 * and a mismatch ends in a conflict before anything is written. Group commits run each member
 * through the same commit function and keep the outcome in a map, which clients poll by group id.
 */
import { z } from 'zod'
import {
  capabilities,
  contentOf,
  createDraft,
  modelPolicy,
  reviseDraft,
  storeDefinition,
  thinkingPolicy,
  validateDraft,
  type Agent,
} from '../../data/agents.ts'
import { conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { draftOf, findAgent, requireDraftVersion, requireUnchanged } from './lookup.ts'

const member = z.strictObject({
  selector: z.string(),
  expected_draft_version: z.int(),
  expected_definition_version: z.int(),
  idempotency_key: z.string(),
})

/**
 * The outcome of a group commit, which is settled when the object is made. Only readsLeft changes
 * afterwards, and it is never sent to clients.
 */
interface CommitGroup {
  group_id: string
  state: string
  members: unknown[]
  /** How often it is still said to be at work. */
  readsLeft: number
}
const shownGroup = ({ group_id, members, state }: CommitGroup) => ({ group_id, members, state })
/**
 * The state comes after the spread so that it covers the real outcome, while the members already
 * show theirs.
 */
const stillRunning = (group: CommitGroup) => ({ ...shownGroup(group), state: 'running' })

/**
 * Puts the draft's content into the agent and returns the agent. All checks come before the first
 * write, so a refused commit leaves the agent's content and version as they were.
 */
function commit(
  agent: Agent,
  body: { expected_draft_version: number; expected_definition_version: number },
) {
  const draft = draftOf(agent)
  requireDraftVersion(draft, body.expected_draft_version)
  requireUnchanged(agent, body)
  if (!validateDraft(draft))
    throw invalid('draft', 'The draft needs changes before it can be committed')
  // The arguments are evaluated before Object.assign writes, so storeDefinition still sees the
  // agent with its old content. Clearing the draft means that the next change has to open a new
  // one.
  return Object.assign(agent, contentOf(draft), {
    content_hash: draft.content_hash,
    lock_version: storeDefinition(agent).lock_version + 1,
    launchable: true,
    draft: null,
  })
}

/** Changes of an agent are drafted, checked, and committed alone or together. */
export function agentDraftRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { agents } = data
  // Groups live in memory for as long as these routes do, and nothing here removes them.
  const groups = new Map<string, CommitGroup>()
  const agentOf = (selector: string) => findAgent(agents, selector)

  // Turns one member's commit into a result and never rejects. An unknown selector, a version
  // conflict and an invalid draft are all reported as failed with the code stale_revision.
  async function commitMember({ selector, ...expected }: z.output<typeof member>) {
    try {
      const agent = agentOf(selector)
      // The scope names the agent, so members may share a key without being taken for one request.
      const scope = `${agent.definition_id} commit`
      await idempotent.once(scope, expected.idempotency_key, expected, () =>
        commit(agent, expected),
      )
      return { selector, state: 'succeeded' }
    } catch {
      return { selector, state: 'failed', code: 'stale_revision' }
    }
  }

  const group = z.strictObject({
    builder_chat_id: z.string(),
    idempotency_key: z.string(),
    members: z.array(member).min(1),
  })
  signedIn.post('/agents/commit-groups', { body: group }, ({ body }) =>
    idempotent.once('agent commit group', body.idempotency_key, body, async () => {
      // Promise.all keeps the order of the request, and since commitMember catches its errors, one
      // failure does not hide the other results.
      const members = await Promise.all(body.members.map(commitMember))
      // A group is not undone as a whole. If two of three members commit and the third fails, the
      // group is failed while the two agents keep their new content.
      const failed = members.some(({ state }) => state === 'failed')
      const created = {
        group_id: newId(),
        state: failed ? 'failed' : 'succeeded',
        members,
        readsLeft: 2,
      }
      groups.set(created.group_id, created)
      // The work is done by now, yet the answer says running, so clients learn the outcome by
      // polling the group.
      return stillRunning(created)
    }),
  )
  signedIn.get('/agents/commit-groups/:groupId', {}, ({ param }) => {
    const found = groups.get(param('groupId'))
    if (!found) throw notFound('No such commit')
    // With readsLeft starting at 2, the first two reads answer running and count down to 1 and 0;
    // from the third read on the real state is shown.
    if (found.readsLeft === 0) return shownGroup(found)
    found.readsLeft -= 1
    return stillRunning(found)
  })

  const DRAFT = '/agents/:selector/draft'
  signedIn.get(DRAFT, {}, ({ param }) => draftOf(agentOf(param('selector'))))
  signedIn.post(
    DRAFT,
    { body: z.strictObject({ expected_definition_version: z.int() }) },
    ({ body, param }) => {
      const agent = agentOf(param('selector'))
      // An existing draft is never overwritten here; the caller has to commit or delete it first.
      if (agent.draft) throw conflict('This agent has a draft already')
      requireUnchanged(agent, body)
      agent.draft = createDraft(agent, 'edit')
      return agent.draft
    },
  )
  const edit = z.strictObject({
    name: z.string(),
    description: z.string().optional(),
    instructions: z.string(),
    model_policy: modelPolicy,
    thinking_policy: thinkingPolicy,
    capabilities,
    mcp_connector_ids: z.array(z.string()),
    expected_draft_version: z.int().optional(),
    base_effective_hash: z.string().optional(),
  })
  signedIn.patch(DRAFT, { body: edit }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    // The two expectations are taken out so that only content fields reach reviseDraft.
    const { expected_draft_version, base_effective_hash, ...fields } = body
    // An edit may open the draft itself if it names the content hash it was based on. Without that
    // hash, draftOf below answers that there is no draft; when a draft exists already, the hash is
    // not looked at.
    if (!agent.draft && base_effective_hash) {
      requireUnchanged(agent, { base_effective_hash })
      agent.draft = createDraft(agent, 'edit')
    }
    const draft = draftOf(agent)
    requireDraftVersion(draft, expected_draft_version)
    // An edit replaces the whole content, so leaving out the description empties it and does not
    // keep the earlier text.
    return { draft: reviseDraft(agent, { description: '', ...fields }) }
  })
  signedIn.delete(
    DRAFT,
    { body: z.strictObject({ expected_draft_version: z.int() }) },
    ({ body, param }) => {
      const agent = agentOf(param('selector'))
      requireDraftVersion(draftOf(agent), body.expected_draft_version)
      agent.draft = null
      return { item: agent }
    },
  )
  // An invalid draft is an ordinary answer here with valid set to false, whereas commit throws for
  // it.
  signedIn.post(`${DRAFT}/validate`, {}, ({ param }) => {
    const draft = draftOf(agentOf(param('selector')))
    return { valid: validateDraft(draft), draft }
  })
  const commitBody = z.strictObject({
    expected_draft_version: z.int(),
    expected_definition_version: z.int(),
    idempotency_key: z.string(),
    builder_chat_id: z.string(),
  })
  signedIn.post(`${DRAFT}/commit`, { body: commitBody }, ({ body, param }) => {
    const agent = agentOf(param('selector'))
    // The agent is looked up outside idempotent.once because its definition_id is needed for the
    // scope.
    return idempotent.once(`${agent.definition_id} commit`, body.idempotency_key, body, () => ({
      item: commit(agent, body),
    }))
  })
}

/*
 * Describes the commands for agents, their drafts, the builder's chats and background runs as
 * entries that `commandRequest` turns into requests. The entries are split into groups first,
 * because the final table both spreads them and gives some of them a second name. Bodies are
 * mostly handed on as the caller made them, while queries are built here, with empty filters
 * removed and counters made numeric.
 */
import type { JsonRecord } from '../../json/records'
import { formQuery, uriQuery } from '../queries'
import { unlessEmpty, type CommandCalls } from './call'

/**
 * Callers may pass the record under either name; `body` wins when both are there. Only null and
 * undefined fall through, so an empty record `{}` as `body` still hides a filled `payload`. With
 * neither, the request has no body.
 */
const record = ({ body, payload }: JsonRecord) => body ?? payload
/**
 * An empty or null cursor counts as none, so a caller can hand back an empty cursor without asking
 * for a page by that name.
 */
const pageQuery = ({ cursor }: JsonRecord) => uriQuery({ cursor: unlessEmpty(cursor) })
/**
 * Keeps missing values as undefined, so that the defaults behind `??` can take effect;
 * `Number(null)` would give 0 and `Number(undefined)` NaN. A text such as '12' becomes 12. One
 * that is not numeric becomes NaN, which `??` does not replace.
 */
const numberOf = (value: unknown) =>
  value === undefined || value === null ? undefined : Number(value)

/**
 * Stands apart from `agentCalls` because an object literal cannot refer to its own members while
 * it is being built, and the second names below need these entries.
 */
const catalogCalls = {
  loomwell_agent_catalog_list: { call: 'GET /agents' },
  loomwell_agent_catalog_get: { call: 'GET /agents/{selector}' },
  loomwell_agent_catalog_create: { call: 'POST /agents', body: record },
} satisfies CommandCalls

/**
 * Creating a chat is marked as changing no page, unlike the other POST calls here, which lack that
 * mark and so count as possible changes.
 */
const builderCalls = {
  loomwell_builder_chat_list: { call: 'GET /v2/agent-builder/chats', query: pageQuery },
  loomwell_builder_chat_create: {
    call: 'POST /v2/agent-builder/chats',
    body: record,
    changesNoPage: true,
  },
  loomwell_builder_chat_history: {
    call: 'GET /v2/agent-builder/chats/{chatId}/history',
    query: pageQuery,
  },
  loomwell_builder_chat_message: {
    call: 'POST /v2/agent-builder/chats/{chatId}/messages',
    body: record,
  },
  loomwell_builder_chat_stop: { call: 'POST /v2/agent-builder/chats/{chatId}/stop' },
  loomwell_builder_chat_events: {
    call: 'GET /v2/agent-builder/chats/{chatId}/events',
    // Reading starts at 0 when no position is given: without arguments `after_seq` is 0 and
    // `high_watermark` undefined. With `afterSeq: '12'` it is 12.
    query: ({ afterSeq, highWatermark }) =>
      formQuery({ after_seq: numberOf(afterSeq) ?? 0, high_watermark: numberOf(highWatermark) }),
  },
  loomwell_builder_chat_clear: {
    call: 'POST /v2/agent-builder/chats/{chatId}/clear',
    body: record,
  },
  loomwell_builder_chat_continue: {
    call: 'POST /v2/agent-builder/chats/{chatId}/continue',
    body: record,
  },
} satisfies CommandCalls

/**
 * The two commands that get a run by `runId` make the same request, but are separate entries: a
 * change to one does not reach the other.
 */
const runCalls = {
  loomwell_background_run_list: {
    call: 'GET /agent-runs',
    // Empty texts, as an unset filter may give them, become undefined here, so they do not ask for
    // runs whose status or conversation is empty.
    query: ({ status, conversationId, cursor }) =>
      formQuery({
        status: unlessEmpty(status),
        conversation_id: unlessEmpty(conversationId),
        cursor: unlessEmpty(cursor),
      }),
  },
  loomwell_background_run_get: { call: 'GET /agent-runs/{runId}' },
  loomwell_agent_run_get: { call: 'GET /agent-runs/{runId}' },
  loomwell_background_run_conversation: {
    call: 'GET /chat-conversations/{conversationId}/agent-runs',
  },
  loomwell_background_run_events: {
    call: 'GET /agent-runs/{runId}/events',
    // The position may come as `afterSeq` or `after`. The first wins even when it is 0, since `??`
    // passes over only null and undefined: `{ afterSeq: 0, after: 40 }` gives 0, `{ after: 40 }`
    // gives 40. Without a limit 1000 is asked for. The upper bound is called `high_water` here,
    // but `high_watermark` for builder chats.
    query: ({ afterSeq, after, limit, highWater }) =>
      formQuery({
        after_seq: numberOf(afterSeq ?? after) ?? 0,
        limit: numberOf(limit) ?? 1000,
        high_water: numberOf(highWater),
      }),
  },
  loomwell_background_run_steer: { call: 'POST /agent-runs/{runId}/steer', body: record },
  loomwell_background_run_stop: { call: 'POST /agent-runs/{runId}/stop', body: record },
  loomwell_background_run_clear: { call: 'POST /agent-runs/{runId}/clear', body: record },
  loomwell_background_run_decision: { call: 'POST /agent-runs/{runId}/decision', body: record },
  loomwell_background_run_proposal_decision: {
    call: 'POST /chat-conversations/{conversationId}/turns/{turnId}/agent-runs/proposals/{proposalId}/decision',
    body: record,
  },
} satisfies CommandCalls

/**
 * Second names point to the very same entry objects, so a change to an entry holds under both
 * names. Were a name to appear twice, the later one would win without a word, spreads included.
 * `selector` fills the path only; the record sent with it, even on the DELETE calls, comes from
 * `body` or `payload`.
 */
export const agentCalls = {
  ...catalogCalls,
  loomwell_agent_draft_create: { call: 'POST /agents/{selector}/draft', body: record },
  loomwell_agent_draft_get: { call: 'GET /agents/{selector}/draft' },
  loomwell_agent_draft_update: { call: 'PATCH /agents/{selector}/draft', body: record },
  loomwell_agent_draft_validate: { call: 'POST /agents/{selector}/draft/validate' },
  loomwell_agent_draft_commit: { call: 'POST /agents/{selector}/draft/commit', body: record },
  loomwell_agent_draft_discard: { call: 'DELETE /agents/{selector}/draft', body: record },
  loomwell_agent_commit_group_create: { call: 'POST /agents/commit-groups', body: record },
  loomwell_agent_commit_group_get: { call: 'GET /agents/commit-groups/{groupId}' },
  loomwell_agent_delete: { call: 'DELETE /agents/{selector}', body: record },
  loomwell_agent_reset: { call: 'POST /agents/{selector}/reset-to-seed', body: record },
  loomwell_agent_enable: { call: 'POST /agents/{selector}/enable', body: record },
  loomwell_agent_disable: { call: 'POST /agents/{selector}/disable', body: record },
  loomwell_agent_archive: { call: 'POST /agents/{selector}/archive', body: record },
  loomwell_agent_restore: { call: 'POST /agents/{selector}/restore', body: record },
  loomwell_agent_choices_models: { call: 'GET /agent-catalog/models' },
  loomwell_agent_choices_capabilities: { call: 'GET /agent-catalog/capability-groups' },
  loomwell_agent_choices_mcp: { call: 'GET /agent-catalog/mcp-connectors' },
  loomwell_agent_choices_spaces: { call: 'GET /agent-catalog/spaces' },
  ...builderCalls,
  ...runCalls,

  // Second names of the same calls.
  loomwell_agent_list: catalogCalls.loomwell_agent_catalog_list,
  loomwell_agent_get: catalogCalls.loomwell_agent_catalog_get,
  loomwell_agent_create: catalogCalls.loomwell_agent_catalog_create,
  loomwell_agent_builder_chat_list: builderCalls.loomwell_builder_chat_list,
  loomwell_agent_builder_chat_create: builderCalls.loomwell_builder_chat_create,
  loomwell_agent_builder_chat_history: builderCalls.loomwell_builder_chat_history,
  loomwell_agent_builder_chat_message: builderCalls.loomwell_builder_chat_message,
  loomwell_agent_builder_chat_stop: builderCalls.loomwell_builder_chat_stop,
  loomwell_agent_builder_chat_events: builderCalls.loomwell_builder_chat_events,
  loomwell_agent_builder_chat_clear: builderCalls.loomwell_builder_chat_clear,
  loomwell_agent_builder_chat_continue: builderCalls.loomwell_builder_chat_continue,
} satisfies CommandCalls

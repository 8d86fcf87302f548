/*
 * Describes the commands for conversations, messages and projects as entries for `commandRequest`.
 * Creating calls mostly write missing options as null, whereas updating calls leave undefined
 * members out, so that a PATCH names only what is to change. Queries turn empty texts into
 * undefined before they are built.
 */
import { formQuery, uriQuery } from '../queries'
import { nothing, nonEmptyText, type CommandCalls } from './call'

export const chatCalls = {
  loomwell_chat_reasoning_capabilities: {
    call: 'GET /chat-reasoning-capabilities',
    // An empty conversation id counts as none, so the question is then asked without a
    // conversation.
    query: ({ conversationId }) => uriQuery({ conversation_id: nonEmptyText(conversationId) }),
  },
  loomwell_auto_review_status: { call: 'GET /auto-review-status' },

  loomwell_chat_conversation_create: {
    call: 'POST /chat-conversations',
    // Missing options are sent as explicit nulls, except the approve mode, which falls back to
    // 'always'. `message` has no fallback and drops out when undefined.
    body: ({ message, attachments, projectId, title, scopedLoomwellPath, approveMode }) => ({
      message,
      attachments: attachments ?? null,
      project_id: projectId ?? null,
      title: title ?? null,
      scoped_loomwell_path: scopedLoomwellPath ?? null,
      approve_mode: approveMode ?? 'always',
    }),
  },
  loomwell_chat_conversation_scoped_resolve: {
    call: 'POST /chat-conversations/scoped',
    // A missing limit is left out of the JSON, not sent as null.
    body: ({ scopedLoomwellPath, messageLimit }) => ({
      scoped_loomwell_path: scopedLoomwellPath,
      message_limit: messageLimit,
    }),
  },
  loomwell_chat_conversation_list: {
    call: 'GET /chat-conversations',
    // Without `projectId` all conversations are listed, with null those outside every project.
    query: ({ limit, projectId, before }) => {
      // Three cases come from one argument. Undefined sets neither filter; 'p1' gives `project_id`
      // 'p1' and no `unfiled`; null or an empty text gives only `unfiled: true`. The test below
      // must look at the raw `projectId`, because `project` is undefined in the first case and the
      // last alike.
      const project = nonEmptyText(projectId)
      return formQuery({
        limit: typeof limit === 'number' ? limit : undefined,
        project_id: project,
        unfiled: projectId !== undefined && !project ? true : undefined,
        before: nonEmptyText(before),
      })
    },
  },
  loomwell_chat_conversation_get: {
    call: 'GET /chat-conversations/{conversationId}',
    // Any falsy `messagesBefore`, such as null or an empty text, counts as no starting point,
    // while `messageLimit` is passed on as given.
    query: ({ messageLimit, messagesBefore }) =>
      formQuery({ message_limit: messageLimit, messages_before: messagesBefore || undefined }),
  },
  loomwell_chat_conversation_approve_status: {
    call: 'GET /chat-conversations/{conversationId}/approve-status',
  },
  loomwell_chat_conversation_approve_mode: {
    call: 'POST /chat-conversations/{conversationId}/approve-mode',
    // Nothing is filled in here: a caller that leaves out the expected generation sends a body
    // without it.
    body: ({ approveMode, expectedPolicyGeneration }) => ({
      approve_mode: approveMode,
      expected_policy_generation: expectedPolicyGeneration,
    }),
  },
  loomwell_chat_conversation_update: {
    call: 'PATCH /chat-conversations/{conversationId}',
    // `setProjectId` tells moving from not touching. Without it a given `projectId` is ignored and
    // the member is left out. With it, a missing `projectId` becomes null, which stays in the
    // JSON. So `{ title: 'Plan' }` sends the title alone.
    body: ({ setProjectId, projectId, title, approveMode }) => ({
      project_id: setProjectId === true ? (projectId ?? null) : undefined,
      title,
      approve_mode: approveMode,
    }),
  },
  loomwell_chat_conversation_delete: {
    call: 'DELETE /chat-conversations/{conversationId}',
    result: nothing,
  },
  loomwell_chat_conversation_compact: {
    call: 'POST /chat-conversations/{conversationId}/compact',
    body: ({ instructions }) => ({ instructions: instructions ?? null }),
  },
  loomwell_chat_message_append: {
    call: 'POST /chat-conversations/{conversationId}/messages',
    // `attachments` is null, never absent, when a message has none; an empty list stays a list.
    body: ({ message, attachments }) => ({ message, attachments: attachments ?? null }),
  },

  loomwell_chat_project_list: { call: 'GET /chat-projects' },
  loomwell_chat_project_create: { call: 'POST /chat-projects', body: ({ name }) => ({ name }) },
  loomwell_chat_project_update: {
    call: 'PATCH /chat-projects/{projectId}',
    // Either member may be left undefined to keep it out of the PATCH, so a rename need not repeat
    // the instructions.
    body: ({ name, instructions }) => ({ name, instructions }),
  },
  loomwell_chat_project_delete: { call: 'DELETE /chat-projects/{projectId}', result: nothing },
} satisfies CommandCalls

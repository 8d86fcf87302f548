/*
 * Turns chat commands into calls of the shared table, with bodies in snake case and the caller's
 * abort signal passed on for three of them.
 */
import { commandFamily, type WebRules } from './family'

const endsWithCaller: WebRules = { endsWithCaller: true }

/** Conversations and the projects that group them. */
export const invokeChatBrowserCommand = commandFamily({
  names:
    /^loomwell_(chat_(reasoning|conversation|project|message)_|chat_attachment_delete$|auto_review_status$)/,
  refusal: 'Unsupported command for web runtime: ',
  differences: {
    loomwell_chat_conversation_get: endsWithCaller,
    loomwell_chat_conversation_approve_status: endsWithCaller,
    loomwell_chat_conversation_approve_mode: endsWithCaller,
    loomwell_chat_conversation_create: {
      // Without `approveMode` the body says `auto_review`; members left undefined drop out of the
      // JSON.
      body: ({ message, attachments, projectId, title, scopedLoomwellPath, approveMode }) => ({
        message,
        attachments,
        project_id: projectId,
        title,
        scoped_loomwell_path: scopedLoomwellPath,
        approve_mode: approveMode ?? 'auto_review',
      }),
    },
    loomwell_chat_message_append: {
      body: ({ message, attachments }) => ({ message, attachments }),
    },
    loomwell_chat_conversation_update: {
      // No default here: a missing member stays out, while `projectId: null` goes out as
      // `project_id: null`.
      body: ({ projectId, title, approveMode }) => ({
        project_id: projectId,
        title,
        approve_mode: approveMode,
      }),
    },
  },
})

/*
 * Gives an agent's turn one `use` call for working in the person's connected folder. A tool call
 * goes through approval, then a check for an active connection, then `localOperations.run`, whose
 * outcome is awaited. The agent is told of each way this can end under one `call_id`, and the
 * caller gets a `LocalResult` back, so a denial or a missing folder is a result with `ok: false`
 * and not an exception.
 */
import { proposalFor } from '../../approvals/proposal.ts'
import type { LocalResult, LocalTool } from '../../data/localOperations.ts'
import { newId } from '../../ids.ts'
import type { StoryAgent } from '../../stories/agent.ts'
import type { ChatWorld } from '../../stories/chat/chatAgent.ts'
import type { ChatStage } from './chatStage.ts'
import type { Turn } from './chatTurns.ts'

/** What each tool is doing, and what it asks to do. */
const MESSAGES: Record<LocalTool, [doing: string, request: string]> = {
  localRunCommand: ['Running a command', 'Run a command in your folder'],
  localRead: ['Reading a file', 'Read a file of your folder'],
  localWrite: ['Creating a file', 'Create a file in your folder'],
  localEdit: ['Editing a file', 'Edit a file of your folder'],
  localDelete: ['Deleting a file', 'Delete a file of your folder'],
  localCopyToSpace: ['Copying a file to Loomwell', 'Copy a file of your folder to Loomwell'],
  localCopyToLocal: ['Downloading a file', 'Copy a file of Loomwell to your folder'],
}

/** Has the person's own computer do something in the folder that they connected, if there is one. */
export function createFolderHand(
  agent: StoryAgent,
  stage: ChatStage,
  { conversation }: Turn,
  { localConnections, localOperations }: ChatWorld['data'],
) {
  const connection = () => {
    // Looked up afresh on each call, because a connection can stop being active during a turn. One
    // that is known but inactive counts as none.
    const known = localConnections.get(conversation.id)
    return known && localOperations.isActive(known) ? known : null
  }

  /** Only what changes something has to be allowed. */
  const isAllowed = (tool: LocalTool, args: LocalResult) =>
    tool === 'localRead' ||
    agent.waitFor(
      stage.approval((blank) =>
        proposalFor(
          blank,
          tool,
          {},
          {
            local_effect: true,
            exact: true,
            summary: MESSAGES[tool][1],
            ...args,
            arguments: args,
          },
        ),
      ),
    )

  return {
    isConnected: () => connection() !== null,
    async use(tool: LocalTool, args: LocalResult): Promise<LocalResult> {
      // Shared by every report of this call. `path` is spread last, so it wins over `source_path`:
      // with both given, `path` is shown, and a copy that has only `source_path` shows that.
      const activity = {
        activity: 'tool_call',
        tool,
        message: MESSAGES[tool][0],
        call_id: newId(),
        command: args['command'],
        path: typeof args['source_path'] === 'string' ? args['source_path'] : undefined,
        destination_path: args['destination_path'],
        ...(typeof args['path'] === 'string' ? { path: args['path'] } : {}),
      }
      if (!(await isAllowed(tool, args))) {
        await agent.call({ ...activity, state: 'denied' })
        return { ok: false, code: 'denied' }
      }
      // Checked after the approval, since the folder may have gone while the person was deciding.
      const host = connection()
      if (!host) {
        await agent.call({ ...activity, state: 'not_run' })
        return { ok: false, code: 'no_folder' }
      }
      // The operation's id exists only from here on, so the `denied` and `not_run` reports above
      // carry none.
      const { id: operation_id, outcome } = localOperations.run(host, tool, args)
      agent.show({ ...activity, operation_id, state: 'queued' })
      stage.tell('local_operation_wait')
      const end = await agent.waitFor(stage.whileWaiting('awaiting_local_tool', outcome))
      if (end.state !== 'done') {
        // Only `gone` is told as not run. After any other unfinished end the folder may or may not
        // have changed, hence `uncertain`. The caller gets the raw end state as its code, so
        // `gone` is shown as `not_run` but returned as `gone`.
        const state = end.state === 'gone' ? 'not_run' : 'uncertain'
        await agent.call({ ...activity, operation_id, state })
        return { ok: false, code: end.state }
      }
      // Anything but a literal `true` counts as failed, yet the result is handed back unchanged
      // either way.
      const state = end.result['ok'] === true ? 'succeeded' : 'failed'
      await agent.call({ ...activity, operation_id, state })
      return end.result
    },
  }
}

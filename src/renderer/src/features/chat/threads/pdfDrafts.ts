/*
 * Turns the buttons of a prepared PDF into requests for its conversation. Finalizing and
 * downloading pass through one wrapper, which needs a connection, clears the last error and shows
 * a new one if the request fails. Regenerating is an ordinary chat message instead, so it takes
 * the path of `submitChat`.
 */
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import { createChatClient } from '@renderer/services/loomwell/chats/chatClient'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import type { Connection } from '@renderer/services/session/connection'
import type { WorkspacePorts } from '@renderer/services/workspace/workspacePorts'
import type { ChatTurnActions } from './chatSessionTypes'
import type { PdfDraftActions } from './specialActionTypes'
import type { ThreadActivation } from './threadActivation'
import type { ThreadTurns } from './threadTurns'

interface PdfDraftPorts extends Pick<WorkspacePorts, 'connection' | 'status'> {
  submitChat: ChatTurnActions['submitChat']
  threads: ThreadActivation
  turns: ThreadTurns
}

/** What the buttons of a prepared PDF do. */
export function createPdfDraftActions({
  connection,
  status,
  submitChat,
  threads,
  turns,
}: PdfDraftPorts): PdfDraftActions {
  async function attempt(purpose: string, run: (current: Connection) => Promise<void>) {
    const current = connection()
    if (!current) return void status.showError(`Log in before ${purpose}.`)
    status.clearError()
    try {
      await run(current)
    } catch (failure) {
      // Once the session has ended, a failure is only the end of its requests, and nobody is told
      // of it.
      if (!current.session.signal.aborted) status.showError(formatLoomwellError(failure))
    }
  }

  return {
    finalizeGeneratedPdfDraft: ({ scopeId }) =>
      attempt('generating PDFs', ({ session, transport }) =>
        status.whileBusy(async () => {
          const client = createChatClient(transport)
          // The order matters: the conversation is read after finalizing, so that the thread
          // receives its state from then on. If the session ends meanwhile, `throwIfAborted` keeps
          // the late answer out of the thread, and `attempt` swallows the error.
          await client.finalizeConversationGeneratedPdfDraft(scopeId)
          const conversation = await client.getChatConversation(scopeId, session.signal)
          session.signal.throwIfAborted()
          turns.receive(conversation)
        }),
      ),

    regenerateGeneratedPdfDraft({ scopeId, scopeType }) {
      if (scopeType !== 'chat') return
      const text = 'Regenerate the active PDF draft for this conversation.'
      submitChat({ text, key: threads.keyOf(scopeId) })
    },

    downloadGeneratedPdfDraft: ({ currentPdf }) =>
      attempt('downloading PDFs', async ({ transport }) => {
        // Returning here counts as success for `attempt`, so this message stays on screen.
        if (!currentPdf?.downloadUrl)
          return void status.showError('This PDF has not been generated yet.')
        const { downloadUrl, filename } = currentPdf
        await createAssetClient(transport).downloadAuthenticatedFile(downloadUrl, filename)
      }),
  }
}

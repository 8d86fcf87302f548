/*
 * Loads the result of a workflow run and shows it with a composer. The fork button and a typed
 * reply both go through fork, which asks for a conversation that continues from the result. The
 * button then closes the panel and opens that conversation in full, whereas a reply replaces this
 * panel's content with a ConversationPreview that sends the text as its first prompt. The draft
 * under the run's key is cleared only after the new conversation has stored the prompt as its own
 * draft.
 */
import { GitFork } from 'lucide-react'
import { useEffect, useMemo, useRef, useState } from 'react'
import { latest } from '@shared/async/latest'
import { uniqueId } from '@shared/ids/uniqueId'
import { WorkflowResultOriginCard } from '@renderer/features/chat'
import type { WikiLinkClick } from '@renderer/features/markdown'
import { WorkflowResultMessage } from '@renderer/features/workflowRuns'
import { Button } from '@renderer/kit/controls/Button'
import { ReadFailure } from '@renderer/kit/controls/ReadFailure'
import { useChatActions } from '@renderer/services/workspace/chatActions'
import { useDraft } from '@renderer/services/drafts/useDraft'
import { InvalidAnswerError } from '@renderer/services/loomwell/invalidAnswer'
import { createWorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { Connection } from '@renderer/services/session/connection'
import { useResource } from '@renderer/services/reading/useResource'
import { ConversationPreview } from './ConversationPreview'
import { PreviewComposer } from './PreviewComposer'
import { PreviewPanel } from './PreviewPanel'

interface ResultPreviewProps {
  connection: Connection
  runId: string
  onClose: () => void
  onOpenRun: (runId: string) => void
  onWikiLinkClick: WikiLinkClick
}

const NOT_OPENED =
  'The follow-up conversation could not be opened. Try again; your message has been kept.'

/** What a workflow has brought. Whoever replies goes on in a conversation that begins with it. */
export function ResultPreview(props: ResultPreviewProps) {
  const { connection, runId, onClose, onOpenRun, onWikiLinkClick } = props
  const { openConversation } = useChatActions()
  const api = useMemo(() => createWorkflowWorkspaceApi(connection.transport, 2), [connection])
  const {
    data: result,
    loading,
    refresh,
  } = useResource(
    async (signal) => {
      const answer = await api.result(runId, signal)
      // An empty answer or one for another run counts as a failed read, so it leads to the failure
      // text with its retry button instead of being shown under this run.
      if (answer?.workflow_run_id !== runId)
        throw new InvalidAnswerError('There is no result of this run.')
      return answer
    },
    { key: runId },
  )

  const chatKey = `workflow-result:${runId}`
  const [draft, writeDraft] = useDraft(chatKey)
  const [isBusy, setIsBusy] = useState(false)
  const [error, setError] = useState('')
  // Once set, the panel shows the forked conversation instead of the result.
  const [reply, setReply] = useState<{ conversationId: string; prompt: string } | null>(null)
  /** Every try leads to the same conversation. */
  const [forkKey] = useState(uniqueId)
  // React calls latest itself to make the initial state, so the same forking function serves every
  // render of this mount.
  const [forking] = useState(latest)
  // State changes become visible only with the next render, so two quick clicks could both see
  // isBusy as false. The ref changes at once and turns the second one away.
  const isForking = useRef(false)
  // Closing the panel aborts a fork that is still under way.
  useEffect(() => () => forking.abort(), [forking])

  // Resolves to the new conversation's id, or to null when there is no result yet, a fork is
  // already running, the request fails or it was aborted. Of these, only a failure that was not an
  // abort sets an error text.
  async function fork(): Promise<string | null> {
    if (!result || isForking.current) return null
    const signal = forking(connection.session.signal)
    isForking.current = true
    setIsBusy(true)
    setError('')
    try {
      const conversationId = await api.forkResult(runId, forkKey, signal)
      // An id that arrives after the abort is dropped, so a closed panel does not open a
      // conversation later.
      return signal.aborted ? null : conversationId
    } catch {
      if (!signal.aborted) setError(NOT_OPENED)
      return null
    } finally {
      // Released on success and failure alike, otherwise no further try would get past the check
      // at the top.
      isForking.current = false
      setIsBusy(false)
    }
  }

  async function openFork() {
    const conversationId = await fork()
    if (!conversationId) return
    onClose()
    openConversation(conversationId, { behindSettings: true })
  }

  // Blank text ends here without a fork: '  ' trims to '', which short-circuits to false. True
  // means that the conversation exists and the prompt was handed on, not that it has been sent.
  async function send(text: string): Promise<boolean> {
    const prompt = text.trim()
    const conversationId = prompt && (await fork())
    if (!conversationId) return false
    setReply({ conversationId, prompt })
    return true
  }

  const runLink = (
    <Button variant="link" onClick={() => onOpenRun(runId)}>
      Open Workflow Run
    </Button>
  )
  // The old draft goes only if it still matches the trimmed prompt. After sending 'Yes', a draft
  // of 'Yes ' is emptied, but one that has grown to 'Yes, but' stays.
  if (reply)
    return (
      <ConversationPreview
        conversationId={reply.conversationId}
        firstPrompt={reply.prompt}
        onFirstPromptKept={() => writeDraft((now) => (now.trim() === reply.prompt ? '' : now))}
        source={runLink}
        onClose={onClose}
        onWikiLinkClick={onWikiLinkClick}
      />
    )
  return (
    <PreviewPanel
      label="Workflow result preview"
      resizeLabel="Resize Workflow result preview"
      closeLabel="Close Workflow result preview"
      title={`Workflow: ${result?.title || 'Final result'}`}
      onClose={onClose}
    >
      {loading && (
        <p className="inbox-preview-note" role="status">
          Loading Workflow result…
        </p>
      )}
      {!result && !loading && (
        <>
          <div className="inbox-preview-source">{runLink}</div>
          <ReadFailure
            isAlone
            text="The Workflow result could not be loaded."
            retry="Retry result"
            onRetry={() => void refresh()}
          />
        </>
      )}
      {result && (
        <>
          <div className="inbox-preview-body">
            <WorkflowResultOriginCard
              workflowId={result.workflow_id}
              runId={runId}
              title={result.title}
              versionNumber={result.version_number}
            />
            <WorkflowResultMessage result={result} onWikiLinkClick={onWikiLinkClick} />
            <Button
              variant="primary"
              className="inbox-preview-fork"
              waiting={isBusy}
              onClick={() => void openFork()}
            >
              <GitFork /> Fork Conversation
            </Button>
          </div>
          <PreviewComposer
            chatKey={chatKey}
            draft={draft}
            onDraftChange={writeDraft}
            onSend={send}
            isBusy={isBusy}
            failure={error}
          />
        </>
      )}
    </PreviewPanel>
  )
}

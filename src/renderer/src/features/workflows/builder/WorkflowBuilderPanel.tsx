/*
 * Shows the Builder's chat for one workflow and connects it with the editor page around it. A
 * builder object holds the conversation in a store; the panel turns that state into rows, and
 * sends, stops and clears through the object's methods. In the other direction `useReports` hands
 * the page whether a job is active, that the draft may have changed, and an action for clearing
 * the chat. That action opens the dialog here, so the page's button and this panel share the
 * `clearing` state.
 */
import { Workflow } from 'lucide-react'
import { memo, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useStore } from 'zustand'
import {
  BuilderAnswer,
  BuilderComposer,
  BuilderPanel,
  BuilderRequest,
  ClearChatDialog,
  whyNotCleared,
} from '@renderer/features/builder'
import { EmptyNote } from '@renderer/kit/controls/EmptyNote'
import { useStarted } from '@renderer/kit/lib/useStarted'
import { WaitingCard } from '@renderer/kit/pages/WaitingCard'
import { useMessageDraft } from '@renderer/services/drafts/useMessageDraft'
import { type Connection, useConnection } from '@renderer/services/session/connection'
import { usePlatform } from '@renderer/services/session/platform'
import type { WorkflowBuilderPanelProps } from '../editorTypes'
import { comingRows, type ConversationRow, isActiveStatus, messageRows } from './conversation'
import { createWorkflowBuilder, type WorkflowBuilderState } from './createWorkflowBuilder'
import { WorkflowBuilderWork } from './WorkflowBuilderWork'

/** The chat in which an agent builds a workflow. */
export function WorkflowBuilderPanel(props: WorkflowBuilderPanelProps) {
  const connection = useConnection()
  return connection && <OpenBuilder {...props} connection={connection} />
}

function OpenBuilder(props: WorkflowBuilderPanelProps & { connection: Connection }) {
  const { connection, workflowId, protocol, editorDirty, readOnly, isSaving } = props
  const { openSocket } = usePlatform()
  // The builder belongs to these four values. When one of them changes, another is made, with an
  // empty conversation that it has to read anew.
  const builder = useStarted(
    useMemo(
      () => createWorkflowBuilder({ connection, openSocket, workflowId, protocol }),
      [connection, openSocket, workflowId, protocol],
    ),
  )
  const state = useStore(builder.store)
  // Null keeps the dialog closed. Both other steps show it, and `failed` also shows the builder's
  // error in it.
  const [clearing, setClearing] = useState<'asking' | 'failed' | null>(null)
  useReports(state, props, setClearing)

  const { coming, error, isBusy, isFollowing, isRefused, jobStatus, readError } = state
  const { messages, segments, work } = state
  const requests = useMemo(() => {
    // Null says that the messages are not known yet. An empty list would say that nothing has been
    // asked.
    if (!isFollowing) return null
    return messages.flatMap(({ id, role, content }) =>
      role === 'user' ? { id, text: content } : [],
    )
  }, [isFollowing, messages])
  const { text, write, send } = useMessageDraft(`workflow-builder:${workflowId}`, {
    requests,
    onArrived: builder.clearError,
  })
  // Text that streams in changes `coming` alone, so these rows keep their identity through each
  // chunk and the memoised `Row` has nothing to draw again for them.
  const stored = useMemo(
    () => messageRows({ messages, segments, work }),
    [messages, segments, work],
  )
  // Answers still on their way stand below everything stored. Their keys are made like those of
  // stored answers, so a row keeps its place when it moves from one list to the other.
  const rows = [...stored, ...comingRows(coming)]
  const isActive = isActiveStatus(jobStatus)

  async function clear() {
    // A failed attempt leaves the dialog open with the reason, so that it can be confirmed again.
    setClearing((await builder.clear()) ? null : 'failed')
  }
  return (
    <BuilderPanel
      label="Workflow Builder"
      count={messages.filter(({ role }) => role === 'user').length}
      isWorking={isActive}
      error={error || readError}
      onRetry={isRefused ? builder.retry : undefined}
      composer={
        <BuilderComposer
          label="Workflow Builder message"
          placeholder="Ask the Builder to edit this Workflow…"
          sendLabel="Send Builder message"
          stopLabel="Stop Workflow Builder"
          text={text}
          onChange={write}
          onSend={() => {
            // While the page saves, nothing goes out, even if the composer calls this.
            if (!isSaving) void send(builder.send)
          }}
          onStop={() => void builder.stop()}
          isWorking={isActive}
          isWaiting={isBusy || isSaving || !isFollowing}
          isLocked={readOnly}
          autoFocus={props.isNew}
          obstacle={
            (readOnly && 'This workflow is archived.') ||
            (editorDirty && 'Save or discard your Details edits before sending.')
          }
        />
      }
    >
      {rows.length === 0 && !isFollowing && !isRefused && (
        <WaitingCard>Loading Builder…</WaitingCard>
      )}
      {rows.length === 0 && isFollowing && !isActive && (
        <EmptyNote icon={<Workflow />} title={<b>What should this Workflow do?</b>}>
          Describe the goal, when it should run, and anything that needs your review. The Builder
          will create and validate the Draft for you.
        </EmptyNote>
      )}
      {rows.map((row) => (
        <Row key={row.key} row={row} />
      ))}
      {clearing && (
        <ClearChatDialog
          ariaLabel="Clear Workflow Builder chat"
          isWorking={isActive}
          busy={isBusy}
          error={clearing === 'failed' ? error : ''}
          onConfirm={() => void clear()}
          onClose={() => setClearing(null)}
        >
          This deletes what you and the Builder have written here. The Workflow stays as it is.
        </ClearChatDialog>
      )}
    </BuilderPanel>
  )
}

const Row = memo(function Row({ row }: { row: ConversationRow }) {
  switch (row.kind) {
    case 'request':
      return <BuilderRequest text={row.text} />
    case 'work':
      return <WorkflowBuilderWork events={row.events} />
    case 'answer':
      // The wrapper is there for finished answers too and loses just its role and label. Without
      // it the element tree would change when an answer is stored, and the text would be mounted
      // anew.
      return (
        <div
          role={row.isComing ? 'group' : undefined}
          aria-label={row.isComing ? 'Workflow Builder response in progress' : undefined}
        >
          <BuilderAnswer text={row.text} />
        </div>
      )
  }
})

/** Tells the page what it has to know of the Builder. */
function useReports(
  { draftChanges, isBusy, isFollowing, jobStatus, messages }: WorkflowBuilderState,
  props: WorkflowBuilderPanelProps,
  setClearing: (step: 'asking') => void,
) {
  const isActive = isActiveStatus(jobStatus)
  const waiting = props.isSaving || isBusy || !isFollowing
  // Being archived goes before the other reasons, since waiting for the job to end would not help
  // there.
  const disabled = props.readOnly
    ? 'An archived workflow keeps its chat.'
    : whyNotCleared(isActive, messages.length === 0)
  // As effect events these call the page's newest callbacks without being dependencies. Otherwise
  // a page that passes new functions with each render would set off the effects each time.
  const tellActive = useEffectEvent(props.onActiveChange)
  const tellChange = useEffectEvent(props.onDraftChanged)
  const tellClearAction = useEffectEvent(props.onClearActionChange)

  useEffect(() => tellActive(isActive), [isActive])
  useEffect(() => {
    // The count starts at 0, so mounting the panel does not report a change.
    if (draftChanges > 0) tellChange()
  }, [draftChanges])
  useEffect(
    () => tellClearAction({ disabled, waiting, onClick: () => setClearing('asking') }),
    [setClearing, disabled, waiting],
  )
  // With no dependencies the cleanup waits for the panel to go. The page then neither believes
  // that a job is active nor keeps a clear action whose dialog is gone.
  useEffect(
    () => () => {
      tellActive(false)
      tellClearAction(null)
    },
    [],
  )
}

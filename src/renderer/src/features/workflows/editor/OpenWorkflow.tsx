/*
 * Puts together the page of one open workflow: header, notices, the Editor and Flow Log tabs, the
 * side panel and the dialogs. Saved data arrives as `workflow`, unsaved edits live in the stores
 * of `editor`, and `editorView` merges both on every render into the `view` that the children
 * read. Edits made in the side panel go back through `editor.edit`, while saving, running,
 * activating and deleting go through `useWorkflowActions`. The shown tab is kept in the URL,
 * whereas the side panel and the dialog are local state.
 */
import { MessageCircle } from 'lucide-react'
import { type MouseEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { useStore } from 'zustand'
import { formatLoomwellPathForDisplay } from '@shared/knowledge/pathRoots'
import { useDocumentReader } from '@renderer/features/documents'
import { workflowPromptContext } from '@renderer/features/transcript'
import { workflowNodeTitle } from '@renderer/features/workflowGraph'
import {
  WorkflowBack,
  WorkflowFeedback,
  WorkflowFlowLog,
  WorkflowPanels,
} from '@renderer/features/workflowRuns'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { recoverFocus } from '@renderer/kit/controls/recoverFocus'
import { Tabs } from '@renderer/kit/controls/Tabs'
import { painted } from '@renderer/kit/lib/nextFrame'
import { useNavigate, useSearchParams } from '@renderer/kit/router/Router'
import { useChatActions } from '@renderer/services/workspace/chatActions'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowWorkspaceApi } from '@renderer/services/loomwell/workflows/workspaceApi'
import type { WorkflowEditor } from './createWorkflowEditor'
import { deletedSteps, withDeletedStep } from './deletedSteps'
import { DraftSurface } from './DraftSurface'
import { editorView } from './editorView'
import { type PanelName, SidePanel } from './SidePanel'
import { TestRunDialog } from './TestRunDialog'
import { useFormKeys } from './useFormKeys'
import { useWorkflowActions } from './useWorkflowActions'
import { whyFormLocked, whyLocked, WorkflowHeader } from './WorkflowHeader'
import { WorkflowState } from './WorkflowState'

const VIEWS = [
  { value: 'editor', label: 'Editor' },
  { value: 'log', label: 'Flow Log' },
] as const

interface OpenWorkflowProps {
  editor: WorkflowEditor
  api: WorkflowWorkspaceApi
  workflow: Workflow
  /** Where the person came from. */
  back: string
  /** Why the newest state is not known. */
  loadError: string
}

export function OpenWorkflow({ editor, api, workflow, back, loadError }: OpenWorkflowProps) {
  const { active_version_id: versionId = null, id, title } = workflow
  // The root element of the page, shared by the actions, the form keys and the search for the form
  // that should receive focus.
  const page = useRef<HTMLDivElement>(null)
  const [params, setParams] = useSearchParams()
  const { reported, announcement } = useStore(editor.store)
  const edits = useStore(editor.edits.store)
  const { local, notice, otherTexts, selectedNodeId: selected, isRestored } = edits
  const [isBuilderActive, setIsBuilderActive] = useState(false)
  const [panel, setPanel] = useState<PanelName>('builder')
  // Null means no dialog. The test dialog carries its version id, so a version that becomes active
  // while it is open does not change what gets tested.
  const [dialog, setDialog] = useState<'delete' | { testedVersion: string } | null>(null)
  // One `isBusy` and one `error` serve the header, the notices and both dialogs. That is why
  // opening either dialog clears the error first: a failed save would otherwise show up inside it.
  const actions = useWorkflowActions(editor, id, page)
  const { isBusy, error } = actions

  const view = editorView({ workflow, local, reported, isBuilderActive, protocol: api.protocol })
  // Any value other than 'log', also an absent one, means the editor.
  const shownView = params.get('view') === 'log' ? 'log' : 'editor'
  const isEditor = shownView === 'editor'
  // The trigger has to stay first: `formNodeId` takes `steps[1]`, the first step after the
  // trigger, and falls back to `steps[0]`, the trigger itself.
  const steps = view.graph ? [view.graph.trigger, ...view.graph.nodes] : []
  // The selected step may be gone from the graph. With the steps t, a and b and the selection c,
  // this is null and the form falls back to a.
  const selectedNodeId = steps.some((step) => step.id === selected) ? selected : null
  const hasForm = panel === 'details' || !view.hasBuilder
  /** The step whose form is open, also when nobody has chosen one. */
  const formNodeId = selectedNodeId ?? steps[1]?.id ?? steps[0]?.id ?? null
  // `local` holds the unsaved graph and is null when there are no unsaved edits.
  const isDirty = local !== null
  /** Agents don't see unsaved edits. Where only an agent can mend the draft, these wait for it. */
  const isInTheWay = isDirty && view.isCurrent

  function show(next: 'editor' | 'log') {
    // Works on a copy of all parameters, so that others survive the switch, such as `chat`, which
    // the way back to the conversation needs.
    const query = new URLSearchParams(params)
    if (next === 'log') query.set('view', next)
    else query.delete('view')
    // Whoever is led to a form needs it there at once.
    flushSync(() => setParams(query, { replace: true }))
  }
  const enterForm = useFormKeys(page)
  // Selects a step and brings its form to the front; the canvas, the issue list and Undo all come
  // through here.
  function select(nodeId: string | null) {
    editor.edits.select(nodeId)
    setPanel('details')
    // `hasForm` and `formNodeId` still belong to the render before this call. The condition
    // therefore holds only when the form of this very step was open already, so the call does not
    // bring up another form.
    if (hasForm && nodeId === formNodeId) enterForm()
  }
  function run() {
    // Only a saved version can be run; without an active one nothing happens.
    if (!versionId) return
    // A webhook run needs input first, so the dialog starts it later with the text entered there.
    // Other triggers run at once.
    if (view.savedTrigger === 'webhook') {
      actions.clearError()
      setDialog({ testedVersion: versionId })
    } else void actions.run(versionId)
  }
  function refresh() {
    actions.clearError()
    void editor.refresh()
  }
  /** Does again what has failed, as long as it can be done. */
  function retry() {
    // The conditions are checked anew, because the state may have changed since the failure. If a
    // run failed and somebody has edited since, `isDirty` blocks the run and the state is only
    // refreshed. A failed webhook run goes through `run` again and so opens its dialog.
    const { last } = actions
    const canStart = !view.isLocked && !isDirty
    if (last === 'save' && view.canSave) actions.save()
    else if (last === 'run' && canStart) run()
    else if ((last === 'activate' || last === 'deactivate') && canStart)
      actions.activate(last === 'activate')
    else refresh()
  }

  return (
    <WorkflowPanels
      ref={page}
      storageKey="loomwell.workflow-panel-width"
      resizeLabel="Resize Workflow Builder"
      isSideShown={isEditor}
      side={
        <SidePanel
          isHidden={!isEditor}
          panel={panel}
          workflow={workflow}
          view={view}
          protocol={api.protocol}
          selectedNodeId={formNodeId}
          isBusy={isBusy}
          isRestored={isRestored}
          isDirty={isDirty}
          isInTheWay={isInTheWay}
          onPanel={setPanel}
          onChange={(graph) => {
            actions.clearError()
            // Another step may become the first one while somebody writes in this form.
            if (selectedNodeId === null) editor.edits.select(formNodeId)
            // Comes after the selection above, because the edit can change the default step. If a
            // was open by default and the new graph puts x before it, `steps[1]` becomes x, but
            // the selection still holds a.
            editor.edit(graph)
          }}
          onBuilderActive={setIsBuilderActive}
          onDraftChanged={refresh}
        />
      }
    >
      <section className="workflow-page" aria-label={title}>
        <WorkflowHeader
          workflow={workflow}
          view={view}
          isDirty={isDirty}
          isBusy={isBusy}
          back={<WaysBack back={back} conversationId={params.get('chat')} />}
          onRename={actions.rename}
          onOpenIssue={(nodeId) => {
            // An issue that belongs to no step leads to the trigger, or to no selection when there
            // is no graph. Selecting comes before `show`, so that the synchronous render there can
            // already include the chosen step and panel.
            select(nodeId ?? view.graph?.trigger.id ?? null)
            show('editor')
            // What was pressed has closed with the list of issues.
            void painted().then(() => recoverFocus(page.current?.querySelector('.workflow-form')))
          }}
          onSave={actions.save}
          onRun={run}
          onDiscard={editor.discard}
          onDelete={() => {
            actions.clearError()
            setDialog('delete')
          }}
        >
          <AskInChat workflow={workflow} disabled={isInTheWay} />
        </WorkflowHeader>
        <p className="visually-hidden" role="status">
          {announcement}
        </p>
        {(error || loadError) && (
          <div className="workflow-notices">
            <WorkflowFeedback
              error={error || loadError}
              loading={false}
              tone={error ? 'danger' : undefined}
              retry={error ? retry : refresh}
            />
          </div>
        )}
        {notice && (
          <FormMessage className="workflow-notices" tone="neutral" role="status">
            {notice}
          </FormMessage>
        )}
        {notice && <OtherTexts texts={otherTexts} />}
        {local &&
          deletedSteps(local).map((step) => (
            <FormMessage key={step.id} className="workflow-notices" tone="neutral" role="status">
              “{workflowNodeTitle(step)}” was deleted.{' '}
              <Button
                variant="link"
                disabled={whyFormLocked(view)}
                onClick={() => {
                  // The step has to return to the graph for the selection to count: an id that is
                  // not among `steps` is treated as no selection. `whyFormLocked` disables the
                  // button while the form may not be edited.
                  editor.edit(withDeletedStep(local, step.id))
                  select(step.id)
                }}
              >
                Undo
              </Button>
            </FormMessage>
          ))}
        <Tabs
          label="Workflow views"
          items={VIEWS}
          value={shownView}
          onChange={show}
          keepsPanels
          actions={
            <>
              <SourceFile workflow={workflow} />
              <WorkflowState
                workflow={workflow}
                isBuilderAtWork={view.isBuilderAtWork}
                isMakingVersion={actions.isMakingVersion}
                hasChanges={view.hasChanges}
                isDirty={isDirty}
                disabled={whyLocked(view)}
                waiting={isBusy}
                onActivate={actions.activate}
              />
            </>
          }
        >
          <div className="workflow-view" hidden={!isEditor} inert={!isEditor}>
            <DraftSurface
              workflow={workflow}
              view={view}
              visible={isEditor}
              selectedNodeId={hasForm ? formNodeId : selectedNodeId}
              onSelectNode={select}
            />
          </div>
          {!isEditor && (
            <div className="workflow-view workflow-view--log">
              <WorkflowFlowLog
                api={api}
                workflowId={id}
                workflows={[workflow]}
                isRunUncertain={isBusy || error !== ''}
              />
            </div>
          )}
        </Tabs>
      </section>
      {dialog === 'delete' && (
        <ConfirmDialog
          danger
          title={`Delete ${title}?`}
          ariaLabel={`Delete ${title}`}
          confirmLabel="Delete workflow"
          busy={isBusy}
          onConfirm={() => void actions.remove(back)}
          onClose={() => setDialog(null)}
        >
          Future scheduled runs will stop. Runs already accepted and their execution history will be
          kept.
          <br />
          This Workflow will be removed from your workflow list. Its saved history stays available,
          and already accepted Runs can finish.
          {error && <FormMessage role="alert">{error}</FormMessage>}
        </ConfirmDialog>
      )}
      {dialog !== null && dialog !== 'delete' && (
        <TestRunDialog
          workflow={workflow}
          versionId={dialog.testedVersion}
          isBusy={isBusy}
          error={error}
          onEdit={actions.clearError}
          onClose={() => {
            // The page shows the same error, so without this a failed test would remain in the
            // notices after the dialog has closed.
            actions.clearError()
            setDialog(null)
          }}
          onRun={async (text) => {
            // Uses the version the dialog was opened with, not the one active now. If the run is
            // not accepted, the dialog stays open and shows the error, and the result also goes
            // back to the dialog.
            const isAccepted = await actions.run(dialog.testedVersion, text)
            if (isAccepted) setDialog(null)
            return isAccepted
          }}
        />
      )}
    </WorkflowPanels>
  )
}

/** Nobody should overwrite what somebody else has written without having seen it. */
const OtherTexts = ({ texts }: { texts: ReadonlyMap<string, string> }) => (
  <dl className="workflow-notices workflow-other-texts">
    {[...texts].map(
      ([field, text]) =>
        text && (
          <div key={field}>
            <dt>{field} elsewhere:</dt> <dd>{text}</dd>
          </div>
        ),
    )}
  </dl>
)

/**
 * Accepts 36 characters, each a hex digit or a hyphen, in either case: the length and alphabet of
 * a UUID in text form.
 */
const CONVERSATION_ID = /^[\da-f-]{36}$/i

function WaysBack({ back, conversationId }: { back: string; conversationId: string | null }) {
  const { openConversation } = useChatActions()
  // The id comes from the URL and can be any text. A value such as "abc" is too short, so the
  // button is left out.
  const isKnown = conversationId !== null && CONVERSATION_ID.test(conversationId)
  return (
    <>
      <WorkflowBack to={back} />
      {isKnown && (
        <Button variant="ghost" onClick={() => openConversation(conversationId)}>
          Back to Chat
        </Button>
      )}
    </>
  )
}

/** Agents change what lies in a file by way of a chat. */
function AskInChat({ workflow, disabled }: { workflow: Workflow; disabled: boolean }) {
  const { prefillNewChat } = useChatActions()
  const { id: workflow_id, source, title } = workflow
  // The chat gets the id, the title and the path of the source as context; the path is null when
  // the workflow has none.
  const content = workflowPromptContext({
    workflow_id,
    title,
    source_path: source?.source_path ?? null,
  })
  return (
    <Button
      variant="ghost"
      className="workflow-ask"
      aria-label="Ask in Chat"
      title="Ask in Chat"
      disabled={disabled && 'Agents don’t see your changes yet. Save them first.'}
      onClick={() => prefillNewChat('', { title, icon: 'workflow', content })}
    >
      <MessageCircle />
      <span>Ask in Chat</span>
    </Button>
  )
}

/** Where the workflow is written, if it is in a file. */
function SourceFile({ workflow: { source } }: { workflow: Workflow }) {
  const reader = useDocumentReader()
  const navigate = useNavigate()
  const path = source?.source_path
  // A true result also proves that `source` exists, so `source.filename` can be read below without
  // a further check.
  const isThere = source?.state === 'bound' && source.validation_state !== 'missing'
  if (!isThere || !path || !source.filename) return null
  async function open(target: string, event: MouseEvent) {
    // Navigation has to wait for the answer, because only then is it known whether the document
    // went into a panel. Otherwise the editor stays where it is.
    const isInPanel = await reader.openLoomwellPath(target, { event })
    // Here is no room for it beside the steps.
    if (isInPanel) navigate('/')
  }
  const name = formatLoomwellPathForDisplay(path)
  return (
    <Button
      variant="link"
      className="workflow-source"
      title={name}
      onClick={(event) => void open(path, event)}
    >
      <span>{name}</span>
    </Button>
  )
}

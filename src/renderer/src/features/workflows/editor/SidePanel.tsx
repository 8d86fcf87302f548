/*
 * Renders the column beside the steps: the Builder chat and the details form as tabs, or the form
 * alone when the view has no Builder. The caller owns the chosen panel and learns of changes
 * through `onPanel`; graph edits and Builder activity travel up the same way. Panels that are
 * mounted stay so while hidden, which lets their state outlast a change of tab.
 */
import { useState } from 'react'
import { Button } from '@renderer/kit/controls/Button'
import { Tabs } from '@renderer/kit/controls/Tabs'
import type { WorkflowGraph } from '@renderer/services/loomwell/workflows/graph'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { WorkflowProtocol } from '@renderer/services/loomwell/workflows/workspaceApi'
import { useCurrentUser } from '@renderer/services/session/currentUser'
import { WorkflowBuilderPanel } from '../builder/WorkflowBuilderPanel'
import type { ClearAction } from '../editorTypes'
import { WorkflowDetailsEditor } from '../nodes/WorkflowDetailsEditor'
import type { EditorView } from './editorView'

export type PanelName = 'builder' | 'details'

/**
 * Kept apart from `PANELS` because it is also the whole list of tabs when there is no Builder.
 */
const DETAILS = { value: 'details', label: 'Details' } as const
const PANELS = [{ value: 'builder', label: 'Builder' }, DETAILS] as const

interface SidePanelProps {
  isHidden: boolean
  /** The one that was chosen, as long as there is a choice. */
  panel: PanelName
  workflow: Workflow
  view: EditorView
  protocol: WorkflowProtocol
  /** The step whose form is open. */
  selectedNodeId: string | null
  /** Something is being saved. People can edit on: what they change meanwhile stands on what was saved. */
  isBusy: boolean
  /** Edits of an earlier visit are back. */
  isRestored: boolean
  isDirty: boolean
  /** The Builder has to wait until what was edited is saved. */
  isInTheWay: boolean
  onPanel(panel: PanelName): void
  onChange(graph: WorkflowGraph): void
  onBuilderActive(isActive: boolean): void
  onDraftChanged(): void
}

/** Beside the steps: the Builder, and the form of one of them. */
export function SidePanel(props: SidePanelProps) {
  const { isHidden, panel, workflow, view, protocol, isBusy, isInTheWay, onPanel } = props
  // Null until the Builder panel hands over an action; until then the button is shown as waiting.
  // The value must be an object of button props: React would call a bare function given to this
  // setter as an updater.
  const [clearAction, setClearAction] = useState<ClearAction | null>(null)
  const { hasBuilder } = view
  // Without a Builder the form shows even if `panel` still says 'builder'. The first time this is
  // true, `hasDetails` is set during rendering and React renders again at once; the `!hasDetails`
  // check keeps that from looping.
  const isDetails = panel === 'details' || !hasBuilder
  /** Once it was open it stays, with all that it has read. */
  const [hasDetails, setHasDetails] = useState(isDetails)
  if (isDetails && !hasDetails) setHasDetails(true)
  return (
    <aside
      className="workflow-side"
      hidden={isHidden}
      inert={isHidden}
      aria-label="Workflow editor panels"
    >
      <Tabs
        label="Workflow editor panels"
        items={hasBuilder ? PANELS : [DETAILS]}
        value={isDetails ? 'details' : 'builder'}
        onChange={onPanel}
        keepsPanels
        actions={
          !isDetails && (
            <Button variant="ghost" waiting={!clearAction} {...clearAction}>
              Clear chat
            </Button>
          )
        }
      >
        {hasBuilder && (
          <div className="workflow-view" hidden={isDetails} inert={isDetails}>
            <WorkflowBuilderPanel
              workflowId={workflow.id}
              protocol={protocol}
              isNew={view.graph?.nodes.length === 0}
              readOnly={workflow.status === 'archived'}
              isSaving={isBusy}
              editorDirty={isInTheWay}
              onActiveChange={props.onBuilderActive}
              onDraftChanged={props.onDraftChanged}
              onClearActionChange={setClearAction}
            />
          </div>
        )}
        {hasDetails && (
          <div className="workflow-view" hidden={!isDetails} inert={!isDetails}>
            <Details {...props} />
          </div>
        )}
      </Tabs>
    </aside>
  )
}

/**
 * Turns the panel's props into those of the form. It stays read-only until `isRestored`, so nobody
 * types before the edits of an earlier visit are back. The time zone is the user's own, then the
 * effective one, then UTC.
 */
function Details(props: SidePanelProps) {
  const { workflow, view, protocol, selectedNodeId, isRestored, isDirty } = props
  // `sourceSaved` below needs all three conditions: with an active version and no draft changes it
  // is true, but a single unsaved edit makes it false.
  const { active_version_id: savedVersionId = null, has_draft_changes, id } = workflow
  const user = useCurrentUser()
  const { graph, issues } = view
  // Stands after `useCurrentUser`, since hooks must run in the same order on each render. Without
  // a graph or a step there is nothing to edit.
  if (!graph || selectedNodeId === null) return null
  return (
    <WorkflowDetailsEditor
      workflowId={id}
      protocol={protocol}
      readOnly={!isRestored || view.isFormLocked}
      graph={graph}
      selectedNodeId={selectedNodeId}
      issues={issues}
      hasBuilder={view.hasBuilder}
      dirty={isDirty}
      defaultTimezone={user?.timezone ?? user?.effective_timezone ?? 'UTC'}
      savedVersionId={savedVersionId}
      sourceSaved={!isDirty && !has_draft_changes && savedVersionId !== null}
      onStale={props.onDraftChanged}
      onChange={props.onChange}
    />
  )
}

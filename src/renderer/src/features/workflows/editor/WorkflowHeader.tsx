import { Ellipsis } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { WorkflowIssues } from '@renderer/features/workflowGraph'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingMenuItem, FloatingMenuSeparator } from '@renderer/kit/controls/FloatingMenu'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import { NameField } from '@renderer/kit/controls/NameField'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { EditorView } from './editorView'

interface WorkflowHeaderProps {
  workflow: Workflow
  view: EditorView
  /** There are edits that were not saved. */
  isDirty: boolean
  isBusy: boolean
  /** The ways back. */
  back: ReactNode
  /** What else can be done here. */
  children?: ReactNode
  onRename(name: string): Promise<void>
  onOpenIssue(nodeId: string | null): void
  onSave(): void
  onRun(): void
  onDiscard(): void
  onDelete(): void
}

const BUILDER_AT_WORK = 'Builder is editing the workflow…'

function saveHint(view: EditorView, isDirty: boolean): string {
  const { emailIssue, isBuilderAtWork, isRegistering, isValid } = view
  if (isBuilderAtWork) return BUILDER_AT_WORK
  if (emailIssue) return emailIssue.message
  if (isRegistering) return 'Finish registering the Workflow and save changes'
  if (!isDirty && !isValid) return 'Fix the workflow issues before publishing.'
  return 'Publish the working draft as an immutable saved version'
}

function runHint({ isBuilderAtWork, savedTrigger }: EditorView, isSaved: boolean): string {
  if (isBuilderAtWork) return BUILDER_AT_WORK
  if (!isSaved) return 'Save changes before running or activating.'
  if (!savedTrigger) return 'Save changes to identify the saved trigger on this older Deployment.'
  return savedTrigger === 'webhook'
    ? 'Provide text input to test the latest saved version once'
    : 'Run the latest saved version once without changing its schedule'
}

/** What the workflow is called, what its draft lacks, and what can be done with it. */
export function WorkflowHeader(props: WorkflowHeaderProps) {
  const { workflow, view, isDirty, isBusy, back, children } = props
  const { active_version_id: version, title } = workflow
  const { canSave, hasChanges, isFormLocked, isLocked, isRegistering, issues, savedTrigger } = view
  const canRun = !isLocked && !isDirty && Boolean(version) && savedTrigger !== null
  return (
    <header className="workflow-header">
      {back}
      <WorkflowTitle
        key={workflow.id}
        name={view.graph?.name ?? title}
        disabled={isBusy || isFormLocked || isDirty}
        onRename={props.onRename}
      />
      <div className="workflow-actions">
        {issues.length > 0 && <WorkflowIssues issues={issues} onOpen={props.onOpenIssue} />}
        {children}
        {(hasChanges || isRegistering || !version) && (
          <Tooltip text={saveHint(view, isDirty)}>
            <Button waiting={isBusy} disabled={!canSave && !isBusy} onClick={props.onSave}>
              Save changes
            </Button>
          </Tooltip>
        )}
        <Tooltip text={runHint(view, Boolean(version) && !isDirty)}>
          <Button
            variant="primary"
            waiting={isBusy}
            disabled={!canRun && !isBusy}
            onClick={props.onRun}
          >
            Run
          </Button>
        </Tooltip>
        <MenuButton label="Workflow actions" size="sm" icon={<Ellipsis />} disabled={isBusy}>
          {isDirty && (
            <>
              <FloatingMenuItem disabled={isLocked} onSelect={props.onDiscard}>
                Discard changes
              </FloatingMenuItem>
              <FloatingMenuSeparator />
            </>
          )}
          <FloatingMenuItem
            danger
            aria-label={`Delete ${title}`}
            disabled={isDirty || view.isBuilderAtWork}
            onSelect={props.onDelete}
          >
            Delete workflow
          </FloatingMenuItem>
        </MenuButton>
      </div>
    </header>
  )
}

interface WorkflowTitleProps {
  name: string
  disabled: boolean
  /** Fails with what people read. */
  onRename(name: string): Promise<void>
}

export function WorkflowTitle({ name, disabled, onRename }: WorkflowTitleProps) {
  const [isEditing, setIsEditing] = useState(false)
  if (isEditing) {
    return (
      <NameField
        label="Workflow name"
        name={name}
        maxLength={255}
        savesOnBlur
        disabled={disabled}
        refuse={(next) => (next ? '' : 'Workflow name cannot be empty.')}
        onSave={onRename}
        onClose={() => setIsEditing(false)}
        findName={() => document.querySelector<HTMLElement>('.workflow-title > button')}
      />
    )
  }
  return (
    <h1 className="workflow-title" aria-label={name}>
      <button
        type="button"
        aria-label="Rename Workflow"
        // A long name is cut off.
        title={`${name}\nRename Workflow`}
        disabled={disabled}
        onClick={() => setIsEditing(true)}
      >
        {name}
      </button>
    </h1>
  )
}

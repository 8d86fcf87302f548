/*
 * Draws the header of the workflow editor: title, issues, and the controls for saving, running,
 * discarding and deleting. Small functions turn the view into a reason why something is
 * impossible, and that reason goes straight into the control's disabled property, where a falsy
 * value leaves it open. Their order matters, since the first reason that applies is the one people
 * read. The header changes nothing itself but calls the handlers it was given.
 */
import { Ellipsis } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { askAnAgent, WorkflowIssues } from '@renderer/features/workflowGraph'
import { Button } from '@renderer/kit/controls/Button'
import { FloatingMenuItem, FloatingMenuSeparator } from '@renderer/kit/controls/FloatingMenu'
import { MenuButton } from '@renderer/kit/controls/MenuButton'
import { NameField } from '@renderer/kit/controls/NameField'
import { pressable, type Pressable } from '@renderer/kit/controls/pressable'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'
import type { EditorView } from './editorView'

interface WorkflowHeaderProps {
  workflow: Workflow
  view: EditorView
  /** There are edits that were not saved. */
  isDirty: boolean
  /**
   * Puts the title and every button of the header itself into the waiting state at once, so no
   * second action starts beside a running one.
   */
  isBusy: boolean
  /** The ways back. */
  back: ReactNode
  /** What else can be done here. */
  children?: ReactNode
  /**
   * The one handler that returns a promise, because the name field needs to learn whether renaming
   * failed.
   */
  onRename(name: string): Promise<void>
  onOpenIssue(nodeId: string | null): void
  onSave(): void
  onRun(): void
  onDiscard(): void
  onDelete(): void
}

/**
 * WorkflowState shows these two texts as well, so both places give the same reason in the same
 * words.
 */
export const BUILDER_AT_WORK = 'Builder is editing the workflow…'
export const SAVE_FIRST = 'Save changes before running or activating.'

/** Why nobody can change the workflow. */
export const whyLocked = ({ isBuilderAtWork, isLocked }: EditorView) =>
  isBuilderAtWork ? BUILDER_AT_WORK : isLocked && 'This workflow is archived.'

/** Why neither steps nor the name can be changed. */
export const whyFormLocked = (view: EditorView) =>
  whyLocked(view) ||
  (!view.isCurrent && `${askAnAgent(view.hasBuilder)} to mend the draft first.`) ||
  (view.isFormLocked && 'Save your changes first.')

/**
 * Returns null when saving is possible and otherwise always a text, since the last choice has no
 * empty branch. A Save button that is shut thus never lacks a reason.
 */
function whyNotSaved(view: EditorView, isDirty: boolean) {
  const { canSave, emailIssue, hasChanges, isCurrent, isValid } = view
  if (canSave) return null
  // The message on the email issue is more precise than the general ones below. In a locked
  // workflow it would mislead, since nobody could act on it, so the lock is named instead.
  if (emailIssue && !view.isLocked) return emailIssue.message
  // With unsaved edits isCurrent decides, without them isValid. So for edits on a current draft,
  // isValid being false does not lead to the text on workflow issues.
  const isBroken = isDirty ? !isCurrent : !isValid
  return (
    whyLocked(view) ||
    (isBroken && 'Fix the workflow issues before publishing.') ||
    (hasChanges
      ? 'Its file has to be mended first. Ask an agent in a chat.'
      : 'There is nothing to save yet.')
  )
}

/**
 * Expects isSaved to mean that a version exists and no edits are open. With a saved version and
 * one unsaved edit it is false, and people read SAVE_FIRST. The result is false when nothing
 * stands in the way.
 */
const whyNotRun = (view: EditorView, isSaved: boolean) =>
  whyLocked(view) ||
  (!isSaved && SAVE_FIRST) ||
  (!view.savedTrigger && 'Save changes to identify the saved trigger on this older Deployment.')

/** What the workflow is called, what its draft lacks, and what can be done with it. */
export function WorkflowHeader(props: WorkflowHeaderProps) {
  const { workflow, view, isDirty, isBusy, back, children } = props
  // Without a version the Save button shows even if nothing has changed, since the first version
  // has yet to be made.
  const { active_version_id: version, title } = workflow
  const { hasChanges, isRegistering, issues, savedTrigger } = view
  return (
    <header className="workflow-header">
      {back}
      <WorkflowTitle
        key={workflow.id}
        name={view.graph?.name ?? title}
        disabled={whyFormLocked(view) || (isDirty && 'Save your changes first.')}
        waiting={isBusy}
        onRename={props.onRename}
      />
      <div className="workflow-actions">
        {issues.length > 0 && <WorkflowIssues issues={issues} onOpen={props.onOpenIssue} />}
        {children}
        {(hasChanges || isRegistering || !version) && (
          <Button
            title={
              isRegistering
                ? 'Finish registering the Workflow and save changes'
                : 'Publish the working draft as an immutable saved version'
            }
            waiting={isBusy}
            disabled={whyNotSaved(view, isDirty)}
            onClick={props.onSave}
          >
            Save changes
          </Button>
        )}
        <Button
          variant="primary"
          title={
            savedTrigger === 'webhook'
              ? 'Provide text input to test the latest saved version once'
              : 'Run the latest saved version once without changing its schedule'
          }
          waiting={isBusy}
          disabled={whyNotRun(view, Boolean(version) && !isDirty)}
          onClick={props.onRun}
        >
          Run
        </Button>
        <MenuButton label="Workflow actions" size="sm" icon={<Ellipsis />} waiting={isBusy}>
          {isDirty && (
            <>
              <FloatingMenuItem disabled={whyLocked(view)} onSelect={props.onDiscard}>
                Discard changes
              </FloatingMenuItem>
              <FloatingMenuSeparator />
            </>
          )}
          <FloatingMenuItem
            danger
            aria-label={`Delete ${title}`}
            disabled={
              (view.isBuilderAtWork && BUILDER_AT_WORK) ||
              (isDirty && 'Save or discard your changes first.')
            }
            onSelect={props.onDelete}
          >
            Delete workflow
          </FloatingMenuItem>
        </MenuButton>
      </div>
    </header>
  )
}

/**
 * The disabled reason and the waiting state come from Pressable and apply to both forms of the
 * title, button and field.
 */
interface WorkflowTitleProps extends Pressable {
  name: string
  /** Fails with what people read. */
  onRename(name: string): Promise<void>
}

/**
 * Switches between a button with the name and a field for editing it. The header gives it the
 * workflow's id as key, so an open field does not carry over to another workflow.
 */
export function WorkflowTitle({ name, disabled, waiting, onRename }: WorkflowTitleProps) {
  const [isEditing, setIsEditing] = useState(false)
  // A lock that arrives while somebody types does not close the field. The disabled reason becomes
  // waiting there, so what was typed is not thrown away.
  if (isEditing) {
    return (
      <NameField
        label="Workflow name"
        name={name}
        maxLength={255}
        savesOnBlur
        waiting={waiting || Boolean(disabled)}
        refuse={(next) => (next ? '' : 'Workflow name cannot be empty.')}
        onSave={onRename}
        onClose={() => setIsEditing(false)}
        findName={() => document.querySelector<HTMLElement>('.workflow-title > button')}
      />
    )
  }
  // The heading has a label of its own because the button's label, "Rename Workflow", would
  // otherwise stand in for the name. The field's findName looks for a button directly inside this
  // class, so the class and the nesting must stay in step with that selector.
  return (
    <h1 className="workflow-title" aria-label={name}>
      <button
        type="button"
        aria-label="Rename Workflow"
        // A long name is cut off.
        title={disabled ? name : `${name}\nRename Workflow`}
        onClick={() => setIsEditing(true)}
        {...pressable({ disabled, waiting })}
      >
        {name}
      </button>
    </h1>
  )
}

/*
 * Edits the standing instructions of one project in a modal form. Each change goes both to local
 * state, which the field shows, and to a draft stored under the project's id. Cancel and a
 * successful save clear that draft, while closing the modal in another way leaves it for the next
 * opening.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextArea } from '@renderer/kit/controls/TextField'
import { useSaving } from '@renderer/kit/lib/useSaving'
import { useDraft } from '@renderer/services/drafts/useDraft'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import './ProjectInstructionsDialog.css'

/** The deployment refuses more. */
const PROJECT_INSTRUCTIONS_MAX_CHARS = 8000

interface ProjectInstructionsDialogProps {
  project: ChatProject
  /**
   * Only asks the owner to close the dialog; the draft is not touched by it.
   */
  onClose(): void
  /** Null clears them. */
  onSave(projectId: string, instructions: string | null): Promise<void>
}

/** What was typed and neither saved nor cancelled is there when it is opened again. */
export function ProjectInstructionsDialog({
  project,
  onClose,
  onSave,
}: ProjectInstructionsDialogProps) {
  const initial = project.instructions ?? ''
  const [draft, writeDraft] = useDraft(`project-instructions:${project.id}`)
  // A draft wins over the saved text. Both are looked at on the first render only, so later
  // changes of the project do not overwrite what is being typed.
  const [text, setText] = useState(draft || initial)
  // Fixed on the first render, because typing changes the draft. It is true only if a draft was
  // found and there are saved instructions to go back to.
  const [isFromBefore] = useState(draft !== '' && initial !== '')
  const { save, isSaving, error } = useSaving({ failure: formatLoomwellError })
  // Blank space at either end does not count: 'abc ' against a saved 'abc' is unchanged, so Save
  // stays disabled.
  const isChanged = text.trim() !== initial.trim()
  // Exactly 8000 characters are still accepted. The length is taken before trimming, so blank
  // space at the ends counts.
  const isTooLong = text.length > PROJECT_INSTRUCTIONS_MAX_CHARS

  function write(next: string) {
    setText(next)
    // Typing back to the exact saved text clears the draft, since an empty draft stands for none.
    writeDraft(next === initial ? '' : next)
  }
  // Used by Cancel and after a save. The modal's own `onClose` goes past this function, which is
  // why the draft survives there.
  function close() {
    writeDraft('')
    onClose()
  }
  async function submit(event: FormEvent) {
    // Keeps the browser from submitting the form itself and reloading the page.
    event.preventDefault()
    // Text of blanks only trims to '' and is sent as null. If saving fails, the dialog stays open
    // with its text and draft, and the error appears below the field.
    if (await save(() => onSave(project.id, text.trim() || null))) close()
  }

  return (
    <AppModal
      ariaLabel={`Project instructions for ${project.name}`}
      title={project.name}
      description="Standing instructions the agent follows for every chat filed under this project."
      className="project-instructions"
      onClose={isSaving ? undefined : onClose}
      // A press beside the dialog must not throw away what somebody has written.
      closeOnBackdrop={!isChanged}
    >
      <form onSubmit={submit}>
        <TextArea
          label="Project instructions"
          placeholder="e.g. This project covers Q3 pricing research. File anything new under the Research Space."
          rows={10}
          autoFocus
          maxLength={PROJECT_INSTRUCTIONS_MAX_CHARS}
          value={text}
          readOnly={isSaving}
          hint={
            <span className={classNames(isTooLong && 'project-instructions-count--over')}>
              {text.length} / {PROJECT_INSTRUCTIONS_MAX_CHARS} characters
            </span>
          }
          onChange={({ target }) => write(target.value)}
        />
        {isFromBefore && isChanged && (
          <FormMessage tone="neutral">
            Your text is not saved yet. Cancel brings back the saved instructions.
          </FormMessage>
        )}
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isSaving} onClick={close}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isSaving}
            disabled={
              (!isChanged && 'Nothing has changed yet.') ||
              (isTooLong && 'The instructions are too long. Shorten them first.')
            }
          >
            Save
          </Button>
        </div>
      </form>
    </AppModal>
  )
}

import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextArea } from '@renderer/kit/controls/TextField'
import { useSaving } from '@renderer/kit/lib/useSaving'
import type { ChatProject } from '@renderer/services/loomwell/chats/chatProject'
import { formatLoomwellError } from '@renderer/services/loomwell/transport'
import './ProjectInstructionsDialog.css'

/** The deployment refuses more. */
const PROJECT_INSTRUCTIONS_MAX_CHARS = 8000

interface ProjectInstructionsDialogProps {
  project: ChatProject
  onClose(): void
  /** Null clears them. */
  onSave(projectId: string, instructions: string | null): Promise<void>
}

export function ProjectInstructionsDialog({
  project,
  onClose,
  onSave,
}: ProjectInstructionsDialogProps) {
  const initial = project.instructions ?? ''
  const [text, setText] = useState(initial)
  const { save, isSaving, error } = useSaving({ failure: formatLoomwellError })
  const isChanged = text.trim() !== initial.trim()
  const isTooLong = text.length > PROJECT_INSTRUCTIONS_MAX_CHARS

  async function submit(event: FormEvent) {
    event.preventDefault()
    if (await save(() => onSave(project.id, text.trim() || null))) onClose()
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
          onChange={({ target }) => setText(target.value)}
        />
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <footer className="app-modal-actions">
          <Button disabled={isSaving} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isSaving}
            disabled={!isChanged || isTooLong}
          >
            Save
          </Button>
        </footer>
      </form>
    </AppModal>
  )
}

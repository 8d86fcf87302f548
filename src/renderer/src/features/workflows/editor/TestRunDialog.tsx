/*
 * Asks for a text and starts one run of a workflow's saved version with it. The text lives in a
 * draft for each workflow. Every render checks it anew and compares the active version with the
 * one the dialog was opened for, and both results decide whether Run is open. Submitting the form
 * leads to run(), which empties the draft only once onRun reports a start.
 */
import { utf8Length } from '@shared/text/utf8'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { TextArea } from '@renderer/kit/controls/TextField'
import { useDraft } from '@renderer/services/drafts/useDraft'
import type { Workflow } from '@renderer/services/loomwell/workflows/workflow'

const MAX_BYTES = 32 * 1024

/**
 * Returns an empty string for valid text, which the dialog uses directly as "no reason to disable
 * Run". Blank text is refused first, so whitespace alone never counts as input.
 */
export function testInputError(text: string): string {
  if (!text.trim()) return 'Enter text to test this Webhook.'
  if (text.includes('\0')) return 'Text cannot contain NUL characters.'
  // The limit counts UTF-8 bytes, not characters: 20,000 times "é" is 40,000 bytes, more than
  // 32,768, and is refused, while 20,000 times "e" passes.
  return utf8Length(text) > MAX_BYTES ? 'Use at most 32 KiB of text.' : ''
}

interface TestRunDialogProps {
  workflow: Workflow
  /** The one for which the dialog was opened. */
  versionId: string
  isBusy: boolean
  error: string
  onEdit(): void
  onClose(): void
  /** Resolves with whether the run has begun. */
  onRun(text: string): Promise<boolean>
}

/** Runs a workflow with a text in place of what a webhook would bring. The text stays until it was taken. */
export function TestRunDialog(props: TestRunDialogProps) {
  const { workflow, versionId, isBusy, onClose, onRun } = props
  const { active_version_id, active_version_number, id } = workflow
  const [text, setText] = useDraft(`workflow-test:${id}`)
  const inputError = testInputError(text)
  // Another version may become active while the dialog is open. Run then stays shut, so that
  // nobody starts a version other than the one they chose.
  const isStale = active_version_id !== versionId
  const error = isStale
    ? 'The saved version changed. Close this dialog and try again.'
    : props.error

  async function run() {
    // The conditions are checked here again because the form's submit event leads here too. When
    // onRun resolves with false, the text stays for another try.
    if (!isBusy && !isStale && !inputError && (await onRun(text))) setText('')
  }
  return (
    <AppModal
      ariaLabel="Test Webhook"
      title="Test Webhook"
      description={`Run saved version ${active_version_number ?? ''} once with plain-text input. This does not activate the Workflow.`}
      onClose={isBusy ? undefined : onClose}
    >
      <form
        className="workflow-test"
        onSubmit={(event) => {
          // Otherwise the browser would submit the form itself and load a page.
          event.preventDefault()
          void run()
        }}
      >
        <TextArea
          label="Text input"
          autoFocus
          required
          rows={4}
          readOnly={isBusy}
          value={text}
          error={text ? inputError : ''}
          hint="Up to 32 KiB. Sent as plain text, including any JSON you paste. Do not include secrets."
          onChange={({ target }) => {
            setText(target.value)
            props.onEdit()
          }}
        />
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isBusy}
            disabled={isStale ? error : inputError}
          >
            Run
          </Button>
        </div>
      </form>
    </AppModal>
  )
}

/*
 * Asks for a confirmation before a failed step is started again, since its actions may then happen
 * twice. The tick is the dialog's own state, while busy, stale and error come from the shared
 * commands. Submitting sends the retry together with the confirmation; a stale run blocks that
 * until the dialog is closed and the run read again.
 */
import { type FormEvent, useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { CheckBox } from '@renderer/kit/controls/CheckBox'
import { FormMessage } from '@renderer/kit/controls/FormMessage'
import { nodeTitle } from '../runWording'
import type { RunSnapshot } from './createRunLog'
import type { RunCommands } from './useRunCommands'

interface RetryDialogProps {
  snapshot: RunSnapshot
  commands: RunCommands
  onClose(): void
}

/** Has people look first at what the failed step may have done already. */
export function RetryDialog({ snapshot, commands, onClose }: RetryDialogProps) {
  const [isChecked, setIsChecked] = useState(false)
  const { isBusy, isStale } = commands
  const step = nodeTitle(snapshot.graph, snapshot.run.current_node_id)
  // Staleness comes before the command's own error. The same text also serves as the reason on the
  // disabled submit button.
  const error = isStale
    ? 'This run changed. Close this dialog and reopen the run before retrying.'
    : commands.error

  function submit(event: FormEvent) {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault()
    // The conditions are checked here as well as on the button, so a submit that reaches the form
    // another way sends nothing either. The flag is therefore sent only after the tick.
    if (isChecked && !isBusy && !isStale) commands.send('retry', { action_replay_confirmed: true })
  }
  // While the retry is on its way, the modal's close request does nothing.
  return (
    <AppModal
      ariaLabel="Retry From Failed"
      title="Retry From Failed"
      wrapTitle
      description={`Restart ${step} with its original input. Earlier completed steps will not run again.`}
      onClose={isBusy ? () => {} : onClose}
    >
      <form className="run-retry" onSubmit={submit}>
        <p>
          This step may already have sent a message or changed data, even though the run failed.
          Retrying starts this step again and may repeat those actions. Check the previous actions
          before continuing. Normal permissions and Auto Review still apply.
        </p>
        <CheckBox checked={isChecked} waiting={isBusy} onChange={setIsChecked}>
          I checked the previous actions and want to rerun this step, even if those actions happen
          again.
        </CheckBox>
        {error && <FormMessage role="alert">{error}</FormMessage>}
        <div className="app-modal-actions">
          <Button waiting={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button
            type="submit"
            variant="primary"
            loading={isBusy}
            disabled={isStale ? error : !isChecked && 'Check the previous actions first.'}
          >
            Retry From Failed
          </Button>
        </div>
      </form>
    </AppModal>
  )
}

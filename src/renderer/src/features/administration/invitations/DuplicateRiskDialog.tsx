/*
 * Asks for explicit consent before an invite email goes out a second time. The dialog sends
 * nothing itself: it reports the decision through `onSend` or `onClose`, and the parent closes it
 * and does the sending.
 */
import { useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { CheckBox } from '@renderer/kit/controls/CheckBox'

interface DuplicateRiskDialogProps {
  address: string
  isSaving: boolean
  onSend(): void
  onClose(): void
}

/** Nobody knows whether the first e-mail has arrived: whoever sends another one accepts that there may be two. */
export function DuplicateRiskDialog(props: DuplicateRiskDialogProps) {
  const { address, isSaving, onSend, onClose } = props
  // Lives and dies with the dialog. InvitationRow mounts it only while asking, so consent given
  // for one sending does not carry over to the next.
  const [isAccepted, setIsAccepted] = useState(false)
  return (
    <AppModal
      ariaLabel="Acknowledge duplicate invite risk"
      title="Send invite again?"
      description={`The first email may have arrived, but Hollin has no receipt. Sending again can deliver a duplicate message to ${address}.`}
      closeLabel="Cancel send again"
      onClose={onClose}
    >
      <CheckBox checked={isAccepted} onChange={setIsAccepted}>
        I understand that the first invite email may have arrived.
      </CheckBox>
      <div className="app-modal-actions">
        <Button onClick={onClose}>Cancel</Button>
        <Button
          variant="primary"
          loading={isSaving}
          disabled={!isAccepted && 'Tick the box first.'}
          onClick={onSend}
        >
          Send again
        </Button>
      </div>
    </AppModal>
  )
}

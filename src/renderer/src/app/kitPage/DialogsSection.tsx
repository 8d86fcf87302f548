/*
 * Opens the kit's dialogs and raises its notices on demand, to try them out. One state says which
 * dialog is open, and the dialogs are drawn from it. Notices need no state here, since they go
 * straight to the toast store. Nothing is added, deleted or moved: the buttons inside the dialogs
 * only close them.
 */
import { BookOpen } from 'lucide-react'
import { useState } from 'react'
import { AppModal } from '@renderer/kit/controls/AppModal'
import { Button } from '@renderer/kit/controls/Button'
import { ConfirmDialog } from '@renderer/kit/controls/ConfirmDialog'
import { TextField } from '@renderer/kit/controls/TextField'
import { toast } from '@renderer/kit/toasts/toastStore'
import { KitRow, KitSection } from './KitSection'

/**
 * Serves as both the visible title and the accessible name, to show how the dialog copes with a
 * title that may not fit on one line.
 */
const LONG_TITLE =
  'Everything the resellers in four countries have asked about since the spring fair'

export function DialogsSection() {
  // One value instead of three flags, so two dialogs can never be open at once.
  const [open, setOpen] = useState<'form' | 'long' | 'confirm' | null>(null)
  // Confirming and dismissing both end here, so the confirmation dialog has no other effect.
  const close = () => setOpen(null)
  return (
    <KitSection title="Dialogs and notices">
      <KitRow label="dialogs">
        <Button onClick={() => setOpen('form')}>Form</Button>
        <Button onClick={() => setOpen('long')}>Long content</Button>
        <Button onClick={() => setOpen('confirm')}>Confirmation</Button>
      </KitRow>
      <KitRow label="notices">
        <Button onClick={() => toast.info('The space is now shared with the whole team.')}>
          Info
        </Button>
        <Button onClick={() => toast.success('Saved')}>Success</Button>
        <Button onClick={() => toast.error('Unable to open the Chat window.')}>Error</Button>
        <Button onClick={() => toast.loading('Generating print preview…')}>Loading</Button>
        <Button onClick={showWithAction}>With action</Button>
      </KitRow>

      {open === 'form' && (
        <AppModal
          ariaLabel="Add deployment"
          title="Add deployment"
          description="Enter the Loomwell URL for the deployment you want to add. Your admin will provide this."
          onClose={close}
          closeOnBackdrop
        >
          <TextField label="Loomwell URL" placeholder="loomwell.northlight.example" autoFocus />
          <div className="app-modal-actions">
            <Button variant="primary" onClick={close}>
              Continue
            </Button>
          </div>
        </AppModal>
      )}
      {open === 'long' && (
        <AppModal ariaLabel={LONG_TITLE} title={LONG_TITLE} icon={<BookOpen />} onClose={close}>
          {Array.from({ length: 30 }, (_, line) => (
            <p key={line}>Line {line + 1} of a text that is longer than the window is high.</p>
          ))}
        </AppModal>
      )}
      {open === 'confirm' && (
        <ConfirmDialog
          title="Delete chat?"
          ariaLabel="Confirm delete chat"
          confirmLabel="Delete"
          danger
          onConfirm={close}
          onClose={close}
        >
          This cannot be undone.
        </ConfirmDialog>
      )}
    </KitSection>
  )
}

/**
 * Combines a long file name with an action button, which is where a notice is most likely to run
 * out of room. "Undo" only raises a second notice.
 */
function showWithAction() {
  toast.success('Moved “Supplier prices, second quarter, corrected by Tomás.xlsx” to the trash', {
    duration: 10_000,
    action: { label: 'Undo', onClick: () => toast.info('Restored') },
  })
}

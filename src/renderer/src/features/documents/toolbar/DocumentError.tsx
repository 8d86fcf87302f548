import { X } from 'lucide-react'
import { IconButton } from '@renderer/kit/controls/IconButton'
import './toolbar.css'

interface DocumentErrorProps {
  /** Nothing shows while it is empty. */
  text: string
  onDismiss(): void
}

/** Says above a document what went wrong with something that belongs into it. */
export const DocumentError = ({ text, onDismiss }: DocumentErrorProps) =>
  text && (
    <div className="document-error" role="alert">
      {text}
      <IconButton variant="borderless" size="xs" aria-label="Dismiss" onClick={onDismiss}>
        <X />
      </IconButton>
    </div>
  )

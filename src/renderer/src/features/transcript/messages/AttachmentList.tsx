/*
 * Renders the chips for files and workflows, in a draft or under a sent message. The variant
 * decides how much a chip shows: only drafts get the spinner, the failure icon, the error text and
 * the buttons. Upload progress depends on the status alone.
 */
import { CircleAlert, Trash2, Workflow } from 'lucide-react'
import { Button } from '@renderer/kit/controls/Button'
import { classNames } from '@renderer/kit/controls/classNames'
import { IconButton } from '@renderer/kit/controls/IconButton'
import { Spinner } from '@renderer/kit/controls/Spinner'
import { Tooltip } from '@renderer/kit/controls/Tooltip'
import type { AttachmentChipItem } from './attachmentChips'
import './AttachmentList.css'

/**
 * Leaving out a handler leaves out its button.
 */
interface ChipActions {
  onRemove?: (id: string) => void
  onRetry?: (id: string) => void
}

interface ChatAttachmentListProps extends ChipActions {
  items: readonly AttachmentChipItem[]
  /** The chips of a sent message have neither errors nor actions. */
  variant?: 'draft' | 'message'
}

/** The files and workflows of a message, sent or not. */
export function ChatAttachmentList({
  items,
  variant = 'draft',
  ...actions
}: ChatAttachmentListProps) {
  // Without this, a message with no attachments would still get an empty list element.
  if (items.length === 0) return null
  return (
    <ul className={classNames('attachment-list', `attachment-list--${variant}`)}>
      {items.map((item) => (
        <li key={item.id} className={`attachment-chip attachment-chip--${item.status}`}>
          {variant === 'draft' && item.status === 'uploading' && (
            <span role="img" aria-label="Uploading attachment" className="attachment-chip-spinner">
              <Spinner />
            </span>
          )}
          {variant === 'draft' && item.status === 'failed' && <CircleAlert aria-hidden="true" />}
          {item.icon === 'workflow' && <Workflow role="img" aria-label="Workflow" />}
          <b title={item.filename}>{item.filename}</b>
          {item.status === 'uploading' && (
            <span className="attachment-chip-status">{uploadProgress(item)}</span>
          )}
          {variant === 'draft' && <DraftChip {...item} {...actions} />}
        </li>
      ))}
    </ul>
  )
}

function uploadProgress({ progressPercent, isAway }: AttachmentChipItem) {
  // A lost connection hides even a known percentage. Otherwise 0 reads 'Uploading 0%', as only
  // undefined counts as unknown.
  if (isAway) return 'Waiting for the connection'
  return progressPercent === undefined ? 'Uploading' : `Uploading ${progressPercent}%`
}

/**
 * Retry needs the file itself besides the failed status and a handler, so a failed chip without
 * its file can't be retried. Remove doesn't look at the status, which means that an upload can be
 * removed while it runs.
 */
const DraftChip = ({
  id,
  filename,
  status,
  error,
  file,
  onRemove,
  onRetry,
}: AttachmentChipItem & ChipActions) => (
  <>
    {error && <em>{error}</em>}
    {status === 'failed' && file && onRetry && (
      <Button variant="link" onClick={() => onRetry(id)}>
        Retry
      </Button>
    )}
    {onRemove && (
      <Tooltip text="Remove attachment">
        <IconButton
          variant="borderless"
          size="xs"
          aria-label={`Remove ${filename}`}
          onClick={() => onRemove(id)}
        >
          <Trash2 />
        </IconButton>
      </Tooltip>
    )}
  </>
)

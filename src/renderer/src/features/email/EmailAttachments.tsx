import { LoaderCircle, Paperclip, X } from 'lucide-react'
import { type ChangeEvent, useRef } from 'react'
import { acceptedFiles, EMAIL_ATTACHMENT_EXTENSIONS } from '@shared/knowledge/fileExtensions'
import { Button } from '@renderer/kit/controls/Button'
import { IconButton } from '@renderer/kit/controls/IconButton'
import type { EmailAttachment } from '@renderer/services/loomwell/emailDrafts/emailDraft'
import type { ReviewedDraftState } from './createReviewedDraft'

const MAX_ATTACHMENTS = 10

interface AttachmentChipProps {
  attachment: EmailAttachment
  isWaiting: boolean
  onRemove(): void
}

export const AttachmentChip = ({
  attachment: { filename, sizeBytes, source },
  isWaiting,
  onRemove,
}: AttachmentChipProps) => (
  <li>
    <Paperclip />
    <b title={filename}>{filename}</b>
    <small>
      {[
        typeof sizeBytes === 'number' && formatBytes(sizeBytes),
        source === 'agent_selected' && 'Added by Agent',
      ]
        .filter(Boolean)
        .join(' · ')}
    </small>
    <IconButton
      variant="borderless"
      size="xs"
      aria-label={`Remove ${filename}`}
      waiting={isWaiting}
      onClick={onRemove}
    >
      <X />
    </IconButton>
  </li>
)

interface AddFileProps {
  state: ReviewedDraftState
  isWaiting: boolean
  onAdd(file: File): Promise<void>
}

/** Chooses a file to send with the e-mail, and tells how far it is. */
export function AddFile({
  state: { draft, isUploading, progress },
  isWaiting,
  onAdd,
}: AddFileProps) {
  const picker = useRef<HTMLInputElement>(null)
  const isFull = draft.attachments.length >= MAX_ATTACHMENTS

  function add({ target }: ChangeEvent<HTMLInputElement>) {
    const [file] = target.files ?? []
    // The same file can be chosen again.
    target.value = ''
    if (file) void onAdd(file)
  }

  return (
    <>
      <input
        ref={picker}
        type="file"
        hidden
        accept={acceptedFiles(EMAIL_ATTACHMENT_EXTENSIONS)}
        onChange={add}
      />
      <Button
        variant="ghost"
        disabled={isFull && `An email takes ${MAX_ATTACHMENTS} files.`}
        waiting={isWaiting}
        onClick={() => picker.current?.click()}
      >
        {isUploading ? <LoaderCircle className="email-uploading" /> : <Paperclip />}
        {!isUploading && 'Add file'}
        {isUploading && (progress === null ? 'Uploading…' : `Uploading ${progress}%`)}
      </Button>
    </>
  )
}

function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  if (bytes < 1024 * 1024) return `${Math.round(bytes / 1024)} KB`
  return `${(bytes / (1024 * 1024)).toFixed(1)} MB`
}

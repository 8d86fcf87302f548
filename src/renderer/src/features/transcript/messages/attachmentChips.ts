import type { ChatAttachment } from '@renderer/services/loomwell/chatAttachment'
import type { ComposerAttachment } from '../composerAttachment'
import type { WorkflowPromptReference } from './workflowPrompt'

/** What a chip shows of a file or a workflow. */
export type AttachmentChipItem = Pick<
  ComposerAttachment,
  'id' | 'filename' | 'status' | 'progressPercent' | 'isAway' | 'error' | 'icon' | 'file'
>

/** The chips under a sent message: its files, then the workflows that it refers to. */
export const messageAttachmentItems = (
  attachments: readonly ChatAttachment[] = [],
  workflows: readonly WorkflowPromptReference[] = [],
): AttachmentChipItem[] => [
  ...attachments.map((attachment) => ({
    id: attachment.kind === 'file_asset' ? attachment.file_id : attachment.document_id,
    filename: attachment.filename,
    status: 'ready' as const,
  })),
  ...workflows.map(({ workflow_id, title }, position) => ({
    id: `workflow:${workflow_id}:${position}`,
    filename: title,
    icon: 'workflow' as const,
    status: 'ready' as const,
  })),
]

import { getMimeType } from 'hono/utils/mime'
import { invalid } from '../http/errors.ts'
import { newId } from '../ids.ts'
import type { Person } from './people.ts'

const TEXT_SUFFIXES = ['md', 'markdown', 'mdx', 'html', 'htm', 'txt', 'json', 'yaml', 'yml']

/** Files that become documents. Every suffix counts, so "notes.md.bak" is one too. */
export const isTextName = (filename: string): boolean =>
  filename
    .toLowerCase()
    .split('.')
    .slice(1)
    .some((suffix) => TEXT_SUFFIXES.includes(suffix))

/** A file that waits to travel with a chat message. */
export interface Attachment {
  status: 'ready'
  path: string
  filename: string
  content_type: string
  size_bytes: number
  kind: 'file_asset' | 'loomwell_document'
  file_id?: string
  pointer_id?: string
  extraction_status?: 'succeeded'
  document_id?: string
}

/** An upload that waits for its message. */
export interface StagedAttachment {
  user_id: string
  attachment: Attachment
}

export function attachmentOf(
  filename: string,
  content_type: string,
  size_bytes: number,
  file_id = newId(),
): Attachment {
  const common = {
    status: 'ready' as const,
    path: `~/attachments/${file_id}/${filename}`,
    filename,
    content_type: content_type || getMimeType(filename) || 'application/octet-stream',
    size_bytes,
  }
  return isTextName(filename)
    ? { ...common, kind: 'loomwell_document', document_id: file_id }
    : {
        ...common,
        kind: 'file_asset',
        file_id,
        pointer_id: newId(),
        extraction_status: 'succeeded',
      }
}

/** The person's own uploads that a message names. */
export function attachmentsOf(
  named: readonly { path: string }[] | null | undefined,
  user: Person,
  { attachments }: { attachments: readonly StagedAttachment[] },
) {
  return named?.map(({ path }) => {
    const own = attachments.find(
      (each) => each.user_id === user.id && each.attachment.path === path,
    )
    if (!own) throw invalid('attachments', 'No such attachment')
    return own.attachment
  })
}

/** Files that somebody dropped in together, and what became of each. */
export interface DroppedBatch {
  batch_id: string
  user_id: string
  /** How often its status was asked for. */
  reads: number
  files: {
    id: string
    filename: string
    path: string
    status: 'completed' | 'failed'
    error: string | null
  }[]
}

/** A document on somebody's application rail. */
export interface Pin {
  id: string
  user_id: string
  document_id: string | null
  path: string
  title: string
  icon: string
  position: number
}

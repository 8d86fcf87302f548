import { TEXT_DOCUMENT_EXTENSIONS } from '@shared/knowledge/fileExtensions'
import { MAX_UPLOAD_BYTES } from '@shared/uploadLimits'
import type { ChatAttachment } from '../chatAttachment'
import { LoomwellHttpError } from '../transport'
import type { UploadClient } from './uploadClient'
import { getDesktopFilePath, type FileBridge } from './desktopFiles'

/** What a deployment takes, as its sign-in configuration says. */
export interface UploadCapability {
  /** Files may go straight to storage. */
  directUploadEnabled: boolean
  /** How large each of those may be. */
  maxUploadBytes: number
}

/** Whether the deployment makes a document of it, by any of its suffixes: "notes.txt.pdf" is one too. */
export const isTextLikeAttachment = (filename: string): boolean =>
  filename
    .toLowerCase()
    .split('.')
    .slice(1)
    .some((extension) => TEXT_DOCUMENT_EXTENSIONS.includes(extension))

interface AttachmentUpload {
  uploadId: string
  /** The same for every try. */
  idempotencyKey: string
  contentType: string
}

/** Files that people pick or drop for a message, each by the best way that is open to it. */
export interface AttachmentUploads {
  /** How large this file may be. Asked before anything of it is read. */
  maxBytes(file: File): Promise<number>
  upload(file: File, upload: AttachmentUpload): Promise<ChatAttachment>
}

interface AttachmentUploadDeps {
  client: Pick<UploadClient, 'uploadChatAttachment' | 'uploadChatAttachmentDirect'>
  /** Absent on the web. */
  bridge?: FileBridge
  /** Asked anew for each file. */
  capability(): UploadCapability
}

export function createAttachmentUploads({
  client,
  bridge,
  capability,
}: AttachmentUploadDeps): AttachmentUploads {
  /** Where the main process finds the file, if it may send it straight to storage. */
  const directPath = async (file: File) =>
    capability().directUploadEnabled && !isTextLikeAttachment(file.name)
      ? getDesktopFilePath(bridge, file)
      : null

  return {
    maxBytes: async (file) =>
      (await directPath(file)) === null ? MAX_UPLOAD_BYTES : capability().maxUploadBytes,

    async upload(file, { uploadId, idempotencyKey, contentType }) {
      const { name } = file
      const path = await directPath(file)
      if (path !== null) {
        try {
          return await client.uploadChatAttachmentDirect({ path, name }, uploadId)
        } catch (failure) {
          if (!isDirectUnsupported(failure) || file.size > MAX_UPLOAD_BYTES) throw failure
        }
      }
      const bytes = new Uint8Array(await file.arrayBuffer())
      return client.uploadChatAttachment(
        { name, contentType, bytes },
        { uploadId, idempotencyKey: isTextLikeAttachment(name) ? undefined : idempotencyKey },
      )
    },
  }
}

const isDirectUnsupported = (failure: unknown) =>
  failure instanceof LoomwellHttpError && failure.code === 'direct_upload_unsupported'

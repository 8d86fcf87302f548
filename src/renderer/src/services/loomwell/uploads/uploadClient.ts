/*
 * Turns each kind of upload into a command for the transport and checks what comes back. Commands
 * that carry bytes bring along a fallback that posts the same content as a form, and runCommandOr
 * settles which of the two runs; the direct upload's fallback only refuses. Requests without bytes
 * go through ask. Answers are admitted against a check before callers see them, except for
 * deletion, whose answer is dropped.
 */
import { anything, having, listOf, nullable, text } from '@shared/json/checks'
import { isRecord, type JsonRecord } from '@shared/json/records'
import {
  fileDropParts,
  optionalFieldPart,
  requiredFilePart,
  uploadPaths,
  type UploadFilePayload,
} from '@shared/loomwellProtocol'
import { readyAttachment } from '@shared/loomwellProtocol/commands'
import { isChatAttachment, type ChatAttachment } from '../chatAttachment'
import { admit } from '../invalidAnswer'
import { askOf } from '../requestCommand'
import { withHttpErrors, type LoomwellTransport } from '../transport'
import { formOf } from './form'

interface AttachmentOptions {
  /** The same for every try. Files that become documents go without: those are made anew each time. */
  idempotencyKey?: string
  /** Names the upload in its progress events. */
  uploadId?: string
  /**
   * Reaches both the command and the form's request, so either way can be aborted.
   */
  signal?: AbortSignal
}

interface FileDrop {
  files: readonly UploadFilePayload[]
  /** "private" unless given. */
  scope?: string
  destinationPath?: string
  instructions?: string
  classification?: string
  idempotencyKey?: string
  uploadId?: string
}

/** Files that were dropped together, on their way into the knowledge store. */
export interface FileDropBatch {
  batch_id: string
  status: string
  /**
   * Records whose fields are unchecked; readers have to test what they take from them.
   */
  files: readonly JsonRecord[]
}

export interface UploadClient {
  uploadChatAttachment(
    file: UploadFilePayload,
    options?: AttachmentOptions,
  ): Promise<ChatAttachment>
  /** Has the main process stream a local file straight to storage. Only in the program. */
  uploadChatAttachmentDirect(
    file: { path: string; name: string },
    uploadId?: string,
  ): Promise<ChatAttachment>
  /** Has the deployment fetch the image itself. */
  attachChatImageFromUrl(url: string, idempotencyKey?: string): Promise<ChatAttachment>
  deleteChatAttachment(attachment: ChatAttachment): Promise<void>

  createFileDrop(drop: FileDrop): Promise<FileDropBatch>
  getFileDropStatus(batchId: string): Promise<FileDropBatch>
}

const isBatch = having({ batch_id: text, status: text }, { files: nullable(listOf(anything)) })

/**
 * An answer whose files are null gives an empty list, and entries that are not records are left
 * out. The list can therefore be shorter than the one in the answer.
 */
function parseBatch(answer: unknown): FileDropBatch {
  const { batch_id, status, files } = admit(answer, isBatch)
  return { batch_id, status, files: (files ?? []).filter(isRecord) }
}

/**
 * Both functions are taken off the transport and called without it, so an implementation must not
 * rely on "this".
 */
export function createUploadClient(transport: LoomwellTransport): UploadClient {
  const { runCommandOr, fetchLoomwellForm } = transport
  const ask = askOf(transport)
  // The main process refuses when it works with another deployment by now.
  const baseUrl = new URL(transport.apiBase).origin

  return {
    async uploadChatAttachment(file, { idempotencyKey, uploadId, signal } = {}) {
      const sendForm = async () => {
        // Built only when the fallback runs. The parts are checked while they are put together,
        // and withHttpErrors gives a refusal there the same form as a failed request.
        const form = withHttpErrors(() =>
          formOf([
            requiredFilePart(file, 'Chat attachment'),
            ...optionalFieldPart('idempotency_key', idempotencyKey),
          ]),
        )
        // The form's answer is shaped here, inside the fallback, so that admit below can hold both
        // ways to the same check.
        return readyAttachment(await fetchLoomwellForm(uploadPaths.chat, form, { signal }))
      }
      const args = { file, idempotencyKey, uploadId, baseUrl }
      return admit(
        await runCommandOr('loomwell_chat_attachment_upload', args, sendForm, signal),
        isChatAttachment,
      )
    },
    // There is no form to fall back to: the caller has only a path, which a page cannot read. The
    // refusal is a plain Error without a code, so createAttachmentUploads passes it on and does
    // not try the form.
    async uploadChatAttachmentDirect({ path: filePath, name: filename }, uploadId) {
      const refuse = () =>
        Promise.reject(
          new Error('Direct-to-storage attachment upload is only available in the desktop app.'),
        )
      const args = { filePath, filename, uploadId }
      return admit(
        await runCommandOr('loomwell_chat_attachment_upload_direct', args, refuse),
        isChatAttachment,
      )
    },
    attachChatImageFromUrl: async (url, idempotencyKey) =>
      admit(
        await ask('loomwell_chat_attachment_upload_from_image_url', { url, idempotencyKey }),
        isChatAttachment,
      ),
    // Resolves with nothing; a refusal, such as 404 for an attachment already gone, rejects.
    async deleteChatAttachment(attachment) {
      await ask('loomwell_chat_attachment_delete', { attachment })
    },

    async createFileDrop(drop) {
      // A drop is one form with all its files, so a file that fails the check keeps the whole drop
      // from being sent.
      const sendForm = async () =>
        fetchLoomwellForm(
          uploadPaths.fileDrop,
          withHttpErrors(() => formOf(fileDropParts({ ...drop }))),
        )
      return parseBatch(await runCommandOr('loomwell_create_file_drop', { ...drop }, sendForm))
    },
    getFileDropStatus: async (batchId) =>
      parseBatch(await ask('loomwell_file_drop_status', { batchId })),
  }
}

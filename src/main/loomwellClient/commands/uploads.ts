/*
 * Turns the arguments of the upload commands into requests. Four commands build a multipart form
 * and pass it through `sendForm`, which adds the base address, token, progress callback and clock;
 * the direct chat upload hands a file path to `directUploadFile` instead. Arguments are checked
 * while path and parts are built, so a bad one throws before anything is sent.
 */
import {
  encodedRelativePath,
  encodeIdentifier,
  fileDropParts,
  optionalFieldPart,
  optionalNonEmptyString,
  requiredFilePart,
  uploadExtensionMismatch,
  uploadPaths,
  type MultipartPart,
} from '@shared/loomwellProtocol'
import { nonBlank, readyAttachment, requiredText } from '@shared/loomwellProtocol/commands'
import { textOf, type JsonRecord } from '@shared/json/records'
import { directUploadFile, LoomwellClientError, multipartUpload } from '../transport'
import type { CommandContext, CommandHandler } from './context'

/**
 * What differs from one form to the next. `path` starts with a slash and is relative to the API
 * base.
 */
interface UploadForm {
  path: string
  parts: MultipartPart[]
  extraHeaders?: Record<string, string>
}

/**
 * The idempotency key is passed along beside the form; the field or header that carries it to the
 * deployment is up to each command.
 */
const sendForm = (args: JsonRecord, context: CommandContext, form: UploadForm) =>
  multipartUpload({
    ...form,
    baseUrl: context.baseUrl,
    accessToken: textOf(args.accessToken),
    uploadId: optionalNonEmptyString(args.uploadId),
    idempotencyKey: optionalNonEmptyString(args.idempotencyKey),
    onProgress: context.onUploadProgress,
    clock: context.clock,
  })

/**
 * Not async, so a bad file throws here at once instead of rejecting. The wrapper in `index.ts`
 * calls handlers inside its `try` and catches both.
 */
const createFileDrop: CommandHandler = (args, context) =>
  sendForm(args, context, { path: uploadPaths.fileDrop, parts: fileDropParts(args) })

/** An attachment that was picked for one deployment never lands on another. */
const chatAttachmentUpload: CommandHandler = async (args, context) => {
  const destination = optionalNonEmptyString(args.baseUrl)
  if (destination && new URL(destination).origin !== new URL(context.baseUrl).origin) {
    const refusal = 'The destination Deployment changed before the Chat attachment was uploaded.'
    throw new LoomwellClientError('backend_error', refusal)
  }
  const parts = [
    requiredFilePart(args.file, 'Chat attachment'),
    ...optionalFieldPart('idempotency_key', args.idempotencyKey),
  ]
  return readyAttachment(await sendForm(args, context, { path: uploadPaths.chat, parts }))
}

const chatAttachmentUploadDirect: CommandHandler = async (args, context) => {
  const refusal = 'Direct chat attachment upload requires a file path and filename.'
  const filePath = nonBlank(args.filePath, refusal)
  const filename = nonBlank(args.filename, refusal)
  // `/a.pdf` with the name `a.txt` is refused here, before the file is opened.
  const mismatch = uploadExtensionMismatch(filePath, filename)
  if (mismatch) throw new LoomwellClientError('backend_error', mismatch)
  const asset = await directUploadFile({
    baseUrl: context.baseUrl,
    accessToken: textOf(args.accessToken),
    filePath,
    filename,
    purpose: 'chat_attachment',
    uploadId: optionalNonEmptyString(args.uploadId),
    onProgress: context.onUploadProgress,
    clock: context.clock,
  })
  return readyAttachment(asset)
}

const emailDraftAttachmentUpload: CommandHandler = async (args, context) => {
  // Checked ahead of the metadata, so a call with no arguments reports the missing file.
  const file = requiredFilePart(args.file, 'Email attachment')
  const metadata = (name: string) =>
    nonBlank(args[name], 'Email attachment upload is missing draft metadata.')
  // Encoding keeps an identifier within its own segment: `c/1` becomes `c%2F1`, and `..` is
  // refused, as it would lead to another endpoint.
  const conversation = `/chat-conversations/${encodeIdentifier(metadata('conversationId'))}`
  const draft = `/email-drafts/${encodeIdentifier(metadata('draftId'))}`
  const parts = [
    file,
    ...optionalFieldPart('expectedRevision', metadata('expectedRevision')),
    ...optionalFieldPart('idempotencyKey', metadata('idempotencyKey')),
  ]
  return sendForm(args, context, { path: `${conversation}${draft}/attachments`, parts })
}

const documentImageUpload: CommandHandler = async (args, context) => {
  // Unlike an identifier, a document path keeps its slashes as separators. It is checked before
  // the file, so `/a` without a file fails as an invalid path.
  const document = encodedRelativePath(requiredText(args, 'documentPath'))
  const parts = [requiredFilePart(args.file, 'Document image')]
  // This endpoint takes the key as a header and not as a form field; without a key the header is
  // left out.
  const key = optionalNonEmptyString(args.idempotencyKey)
  return sendForm(args, context, {
    path: `/knowledge/documents/${document}/images`,
    parts,
    extraHeaders: key ? { 'Idempotency-Key': key } : {},
  })
}

export const uploadCommands = {
  loomwell_create_file_drop: createFileDrop,
  loomwell_chat_attachment_upload: chatAttachmentUpload,
  loomwell_chat_attachment_upload_direct: chatAttachmentUploadDirect,
  loomwell_email_draft_attachment_upload: emailDraftAttachmentUpload,
  loomwell_document_image_upload: documentImageUpload,
}

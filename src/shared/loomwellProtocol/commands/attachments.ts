import { recordOf } from '../../json/records'
import { optionalNonEmptyString } from '../args'
import { imageUrlAttachmentBody } from '../bodies'
import { uploadPaths } from '../endpoints'
import { nonBlank, nothing, type CommandCalls } from './call'

/** The JSON calls around attachments; files themselves travel as uploads. */
export const attachmentCalls = {
  loomwell_chat_attachment_upload_from_image_url: {
    call: `POST ${uploadPaths.chatFromImageUrl}`,
    body: ({ url, idempotencyKey }) =>
      imageUrlAttachmentBody({
        url: nonBlank(url, 'Attaching an image requires a source url.'),
        idempotencyKey: optionalNonEmptyString(idempotencyKey),
      }),
    result: readyAttachment,
  },
  loomwell_chat_attachment_delete: {
    call: `DELETE ${uploadPaths.chat}`,
    body: ({ attachment }) => attachment,
    result: nothing,
  },
  loomwell_document_image_link: {
    call: 'POST /knowledge/documents/{documentPath:path}/images/link',
    body: ({ assetId }) => ({
      asset_id: nonBlank(assetId, 'Document image link requires an asset id.'),
    }),
  },
} satisfies CommandCalls

/** An attachment that the deployment has taken: nothing of it is still under way. */
export function readyAttachment(answer: unknown): unknown {
  return { ...recordOf(answer), status: 'ready' }
}

/*
 * Brings files into the list of staged attachments, from which chat messages can later use them. A
 * file is sent in a form, fetched from an address, or put into storage directly, which takes a
 * begin and a complete call. All ways end in stage, which records the owner next to the
 * attachment. Keys keep a repeated form upload or fetch from counting twice.
 */
import { z } from 'zod'
import type { Person } from '../../data/people.ts'
import { attachmentOf, isTextName, type Attachment } from '../../data/uploads.ts'
import { MAX_SENT_BYTES, requireSize, uploadedFile } from '../../http/body.ts'
import { ApiError, conflict, invalid, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import type { World } from '../../world.ts'

/** Files for chat messages: through the deployment, straight to storage, or fetched from an address. */
export function uploadRoutes({ signedIn }: Routes, { data, idempotent, settings, storage }: World) {
  // The owner stands beside the attachment and not in it, so the returned value can go to the
  // client as it is.
  function stage(user: Person, attachment: Attachment): Attachment {
    data.attachments.push({ user_id: user.id, attachment })
    return attachment
  }

  const upload = z.strictObject({ file: uploadedFile, idempotency_key: z.string().optional() })
  signedIn.post('/chat/uploads', { form: true, body: upload }, ({ body, user }) => {
    const { file, idempotency_key } = body
    requireSize(file, MAX_SENT_BYTES)
    // Texts become documents at once, and those are not told apart by a key.
    const key = isTextName(file.name) ? null : idempotency_key
    // The user id is part of the scope, so equal keys of two users do not meet.
    return idempotent.once(`${user.id} attachment`, key, file, () =>
      stage(user, attachmentOf(file.name, file.type, file.size)),
    )
  })

  const attachment = z.looseObject({ path: z.string() })
  signedIn.delete('/chat/uploads', { body: attachment }, ({ body, user }) => {
    // Owner and path must both match, so a path staged by someone else is answered as not found.
    const staged = data.attachments.findIndex(
      (each) => each.user_id === user.id && each.attachment.path === body.path,
    )
    if (staged < 0) throw notFound('No such attachment')
    data.attachments.splice(staged, 1)
  })

  const address = z.strictObject({ url: z.url(), idempotency_key: z.string().nullable() })
  signedIn.post('/chat/uploads/from-image-url', { body: address }, ({ body, user }) =>
    idempotent.once(`${user.id} image address`, body.idempotency_key, body.url, async () => {
      // A failed connection becomes null and gets the same answer as an error status or a type
      // that is no image.
      const image = await fetch(body.url).catch(() => null)
      const type = image?.headers.get('content-type') ?? ''
      if (!image?.ok || !type.startsWith('image/'))
        throw invalid('url', 'No image could be read there')
      // The name is the last part of the path, decoded: /pics/my%20cat.png gives 'my cat.png'. A
      // path that ends in a slash gives 'image'.
      const name = decodeURIComponent(new URL(body.url).pathname.split('/').at(-1) || 'image')
      return stage(user, attachmentOf(name, type, (await image.arrayBuffer()).byteLength))
    }),
  )

  const begin = z.strictObject({
    filename: z.string().min(1),
    size_bytes: z.int().nonnegative(),
    purpose: z.literal('chat_attachment'),
  })
  signedIn.post('/files/uploads', { body: begin }, ({ body, user }) => {
    // Text files are refused even where direct upload is on; the code in the answer lets a client
    // pick another way.
    if (!settings.directUpload || isTextName(body.filename)) {
      throw new ApiError(501, 'This file cannot go straight to storage', {
        code: 'direct_upload_unsupported',
      })
    }
    // Checks the size the client announces, before storage is asked for anything.
    requireSize({ size: body.size_bytes }, settings.maxUploadBytes)
    return storage.begin({ ...body, user_id: user.id })
  })
  signedIn.post('/files/uploads/:fileId/complete', {}, ({ param, user }) => {
    const object = storage.find(param('fileId'))
    // An unknown id leaves object undefined, which differs from any user id, so it ends here too.
    if (object?.user_id !== user.id) throw notFound('No such upload')
    // The checksum serves as the sign that the content has arrived; completing before that is a
    // conflict.
    if (!object.sha256) throw conflict('The file has not arrived in storage')
    // Completing twice returns the attachment of the first call instead of staging the file again.
    const known = data.attachments.find((each) => each.attachment.file_id === object.file_id)
    if (known) return known.attachment
    return stage(user, attachmentOf(object.filename, '', object.size_bytes, object.file_id))
  })
}

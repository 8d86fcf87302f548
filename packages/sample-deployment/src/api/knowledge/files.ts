/*
 * Hands out the content of stored files and attaches images to documents. Both reading routes find
 * a node and its access and leave the refusal and the response to content. Both image routes
 * demand edit access to the document and end in addImage, which stores the image as a node of its
 * own in the companion folder of the document.
 */
import { z } from 'zod'
import type { Access } from '../../data/knowledge/access.ts'
import { companionFolder, joinPath, type KnowledgeNode } from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { MAX_SENT_BYTES, requireSize, uploadedFile } from '../../http/body.ts'
import { ApiError, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'
import { documentDoors } from './documents.ts'
import { createReading, readContext } from './reading.ts'

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

/** Files of the knowledge store: their bytes, and the images of documents. */
export function fileRoutes({ signedIn }: Routes, world: World) {
  const { data, idempotent } = world
  const { knowledge } = data

  const { editable } = documentDoors(data)
  const reading = createReading(data)

  // Callers may pass on a failed lookup as it is. No node, no access and a folder all give the
  // same 404, so the answer does not reveal which it was.
  function content(node: KnowledgeNode | undefined, access: Access | null | undefined) {
    if (!node || !access || node.kind === 'folder') throw notFound('There is no file here')
    // A node without bytes is sent as its text, and one without a content type as markdown.
    return new Response(node.bytes ?? node.content, {
      headers: {
        'content-type': node.content_type ?? 'text/markdown; charset=utf-8',
        'x-loomwell-access-source': access.source,
      },
    })
  }

  signedIn.get(
    '/knowledge/file-assets/by-id/:assetId/content',
    { query: readContext },
    ({ param, query, user }) => {
      const node = knowledge.nodes.find(({ id }) => id === param('assetId'))
      return content(node, node && reading.access(node, user, query))
    },
  )
  const contentQuery = readContext.extend({
    intent: z.literal('download').optional(),
    referrer: z.string().optional(),
  })
  signedIn.get(
    '/knowledge/file-assets/:path{.+}/content',
    { query: contentQuery },
    ({ param, query, user }) => {
      const { referrer = '' } = query
      const node = knowledge.find(param('path'), user)
      const access = node && reading.access(node, user, query)
      // The referrer counts only where the user has no access by the first way. If it is missing,
      // an empty string is passed on.
      return content(node, access ?? (node && reading.accessThrough(referrer, node, user, query)))
    },
  )

  async function addImage(document: KnowledgeNode, file: File, user: Person) {
    const folder = companionFolder(document.path)
    // The folder has to exist before the image is created in it.
    knowledge.ensureFolder(folder, user)
    // If "plug.png" is taken, the new image gets eight characters of a fresh id and a dash in
    // front. The name is returned because it may differ from the one sent.
    const name = knowledge.find(joinPath(folder, file.name), user)
      ? `${newId().slice(0, 8)}-${file.name}`
      : file.name
    const bytes = new Uint8Array(await file.arrayBuffer())
    const path = joinPath(folder, name)
    const image = knowledge.create({ kind: 'file', path, bytes, content_type: file.type }, user)
    return { asset_id: image.id, name }
  }
  signedIn.post(
    '/knowledge/documents/:path{.+}/images',
    { form: true, body: z.strictObject({ file: uploadedFile }) },
    ({ body: { file }, header, param, user }) => {
      const { node: document } = editable(param('path'), user)
      requireSize(file, MAX_SENT_BYTES)
      // Edit access, size and type are checked outside the once callback, so they apply to a
      // repeated request too.
      if (!IMAGE_TYPES.includes(file.type)) throw new ApiError(415, 'Only images can be attached')
      // The scope names the user and the document, so the same key used for another document does
      // not count as a repeat.
      return idempotent.once(
        `${user.id} image ${document.id}`,
        header('idempotency-key'),
        file,
        () => addImage(document, file, user),
      )
    },
  )
  signedIn.post(
    '/knowledge/documents/:path{.+}/images/link',
    { body: z.strictObject({ asset_id: z.string() }) },
    async ({ body, param, user }) => {
      const { node: document } = editable(param('path'), user)
      const asset = knowledge.nodes.find(({ id }) => id === body.asset_id)
      // The user needs access to the image as well as edit access to the document. A node without
      // bytes is refused like a missing one.
      if (!asset?.bytes || !knowledge.access(asset, user)) throw notFound('No such image')
      const name = asset.path.split('/').at(-1) ?? 'image'
      // Linking makes a copy: the image is stored again beside this document, and the answer
      // carries the id of the new node instead of the one sent.
      const file = new File([asset.bytes], name, { type: asset.content_type ?? '' })
      return addImage(document, file, user)
    },
  )
}

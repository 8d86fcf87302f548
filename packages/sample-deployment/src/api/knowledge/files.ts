import { z } from 'zod'
import { atLeast } from '../../data/knowledge/access.ts'
import { companionFolder, joinPath, type KnowledgeNode } from '../../data/knowledge/nodes.ts'
import type { Person } from '../../data/people.ts'
import { uploadedFile } from '../../http/body.ts'
import { ApiError, forbidden, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { flag, readContext } from '../../http/schemas.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']

/** Files of the knowledge store: their bytes, and the images of documents. */
export function fileRoutes({ signedIn }: Routes, world: World) {
  const { data, idempotent } = world
  const { knowledge } = data

  function content(node: KnowledgeNode | undefined, user: Person, companyWide: boolean) {
    const access = node && knowledge.access(node, user, companyWide)
    if (!node || !access || node.kind === 'folder') throw notFound('There is no file here')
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
    ({ param, query, user }) =>
      content(
        knowledge.nodes.find(({ id }) => id === param('assetId')),
        user,
        query.companyWide,
      ),
  )
  const contentQuery = z.strictObject({
    intent: z.literal('download').optional(),
    referrer: z.string().optional(),
    companyWide: flag.optional(),
    citationConversationId: z.string().optional(),
  })
  signedIn.get(
    '/knowledge/file-assets/:path{.+}/content',
    { query: contentQuery },
    ({ param, query, user }) =>
      content(
        knowledge.find(param('path'), user),
        user,
        query.companyWide === true || Boolean(query.citationConversationId),
      ),
  )

  function editedDocument(path: string, user: Person): KnowledgeNode {
    const { node, access } = knowledge.open(path, user)
    if (!atLeast(access, 'edit')) throw forbidden('You can only read this document')
    return node
  }
  async function addImage(document: KnowledgeNode, file: File, user: Person) {
    const folder = companionFolder(document.path)
    knowledge.ensureFolder(folder, user)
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
      const document = editedDocument(param('path'), user)
      if (!IMAGE_TYPES.includes(file.type)) throw new ApiError(415, 'Only images can be attached')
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
      const document = editedDocument(param('path'), user)
      const asset = knowledge.nodes.find(({ id }) => id === body.asset_id)
      if (!asset?.bytes || !knowledge.access(asset, user)) throw notFound('No such image')
      const name = asset.path.split('/').at(-1) ?? 'image'
      const file = new File([asset.bytes], name, { type: asset.content_type ?? '' })
      return addImage(document, file, user)
    },
  )
}

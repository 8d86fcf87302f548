import { z } from 'zod'
import { atLeast } from '../data/knowledge/access.ts'
import { companionFolder, joinPath, type KnowledgeNode } from '../data/knowledge/nodes.ts'
import type { Person } from '../data/people.ts'
import type { DroppedBatch } from '../data/uploads.ts'
import { uploadedFile } from '../http/body.ts'
import { ApiError, forbidden, notFound } from '../http/errors.ts'
import type { Routes } from '../http/routes.ts'
import { flag, readContext } from '../http/schemas.ts'
import { newId } from '../ids.ts'
import type { World } from '../world.ts'

const IMAGE_TYPES = ['image/png', 'image/jpeg', 'image/gif', 'image/webp']
const DOCUMENT_NAMES = /\.(md|markdown|mdx|html?|txt|json|ya?ml)$/i

/** Files of the knowledge store: their bytes, the images of documents, batches dropped in, and pins. */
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
    if (!knowledge.find(folder, user)) knowledge.create({ kind: 'folder', path: folder }, user)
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

  const files = z.union([uploadedFile.transform((file) => [file]), z.array(uploadedFile)])
  const drop = z.strictObject({
    files,
    scope: z.string(),
    destination_path: z.string().optional(),
    instructions: z.string().optional(),
    classification: z.enum(['public', 'internal', 'confidential']).optional(),
    idempotency_key: z.string().optional(),
  })
  async function ingest(body: z.output<typeof drop>, user: Person) {
    const folder = body.destination_path ?? '~/raw'
    const ingested: DroppedBatch['files'] = []
    for (const file of body.files) {
      const path = joinPath(folder, file.name)
      const isDocument = DOCUMENT_NAMES.test(file.name)
      const occupied = knowledge.find(path, user)
      if (!occupied) {
        const bytes = new Uint8Array(await file.arrayBuffer())
        knowledge.create(
          {
            path,
            kind: isDocument ? 'document' : 'file',
            classification: body.classification ?? null,
            ...(isDocument
              ? { content: new TextDecoder().decode(bytes) }
              : { bytes, content_type: file.type }),
          },
          user,
        )
      }
      ingested.push({
        id: newId(),
        filename: file.name,
        path,
        status: occupied ? 'failed' : 'completed',
        error: occupied ? 'A file with this name is already there.' : null,
      })
    }
    return ingested
  }
  signedIn.post('/file-drops', { form: true, body: drop }, ({ body, user }) =>
    idempotent.once(
      `${user.id} file drop`,
      body.idempotency_key,
      body.files.map(({ name, size }) => [name, size]),
      async () => {
        const batch = {
          batch_id: newId(),
          user_id: user.id,
          files: await ingest(body, user),
          reads: 0,
        }
        data.fileDrops.push(batch)
        return { batch_id: batch.batch_id, status: 'processing', files: [] }
      },
    ),
  )
  signedIn.get('/file-drops/:batchId', {}, ({ param, user }) => {
    const batch = data.fileDrops.find(
      ({ batch_id, user_id }) => batch_id === param('batchId') && user_id === user.id,
    )
    if (!batch) throw notFound('No such batch')
    batch.reads += 1
    const failed = batch.files.some(({ status }) => status === 'failed')
    // The first look finds the batch still at work, as people see it on a real deployment.
    const status = batch.reads === 1 ? 'processing' : failed ? 'partial_failed' : 'completed'
    return { batch_id: batch.batch_id, status, files: batch.files }
  })

  const pin = z.strictObject({
    document_id: z.string().nullable(),
    path: z.string(),
    title: z.string(),
    icon: z.string(),
    position: z.number().nullable(),
  })
  const pinsOf = (user: Person) =>
    data.pins
      .filter(({ user_id }) => user_id === user.id)
      .sort((one, other) => one.position - other.position)
  const pinRecord = ({ user_id: _owner, ...record }: (typeof data.pins)[number]) => record
  signedIn.get('/pinned-applications', {}, ({ user }) => ({
    applications: pinsOf(user).map(pinRecord),
  }))
  signedIn.put('/pinned-applications/by-target', { body: pin }, ({ body, user }) => {
    const pins = pinsOf(user)
    const position = body.position ?? pins.length
    const known = pins.find(
      ({ document_id, path }) =>
        path === body.path || (document_id !== null && document_id === body.document_id),
    )
    if (known)
      return pinRecord(Object.assign(known, body, { position: body.position ?? known.position }))
    const added = { id: newId(), user_id: user.id, ...body, position }
    data.pins.push(added)
    return pinRecord(added)
  })
  signedIn.delete('/pinned-applications/:id', {}, ({ param, user }) => {
    const known = pinsOf(user).find(({ id }) => id === param('id'))
    if (!known) throw notFound('No such pin')
    data.pins.splice(data.pins.indexOf(known), 1)
  })
}

/*
 * Takes in batches of dropped files, stores them as knowledge nodes and lets the client ask how
 * far a batch has come. All files are stored while the first request runs, and the batch is kept
 * with its finished results. Later requests count their reads on that batch and reveal the results
 * step by step, so the progress shown follows the number of looks and not the work.
 */
import { z } from 'zod'
import { joinPath } from '../../data/knowledge/nodes.ts'
import { requireWritableFolder } from '../../data/knowledge/relocation.ts'
import type { Person } from '../../data/people.ts'
import { isTextName, type DroppedBatch } from '../../data/uploads.ts'
import { requireSize, uploadedFile } from '../../http/body.ts'
import { notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { newId } from '../../ids.ts'
import type { World } from '../../world.ts'

/**
 * Sizes are in bytes: 10 MiB for one file, and five times that, 50 MiB, for a batch.
 */
const MAX_FILE = 10 * 1024 ** 2
const MAX_BATCH = 5 * MAX_FILE
/** Whoever looks so often finds the batch finished. */
const LOOKS = 3

type DroppedFile = DroppedBatch['files'][number]
/**
 * Of three files, no failure gives "completed", one or two give "partial_failed", and three give
 * "failed".
 */
const outcomeOf = (files: readonly DroppedFile[]) => {
  const failed = files.filter(({ status }) => status === 'failed').length
  if (failed === 0) return 'completed'
  return failed < files.length ? 'partial_failed' : 'failed'
}

/** Batches of files dropped into the knowledge store, read and filed one by one. */
export function fileDropRoutes({ signedIn }: Routes, { data, idempotent }: World) {
  const { knowledge } = data

  // A lone file is wrapped in a list, so the code below can count on an array.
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
    // Sizes and the folder are checked before the first file is stored, so a refusal here leaves
    // no part of the batch behind.
    for (const file of body.files) requireSize(file, MAX_FILE)
    requireSize({ size: body.files.reduce((sum, { size }) => sum + size, 0) }, MAX_BATCH)
    const folder = body.destination_path ?? '~/raw'
    requireWritableFolder(knowledge, folder, user)
    const ingested: DroppedBatch['files'] = []
    for (const file of body.files) {
      const path = joinPath(folder, file.name)
      const isDocument = isTextName(file.name)
      // The files go one after another, and a taken path fails only its own file. Nothing is
      // overwritten, and the rest of the batch goes on.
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
  // Storing the files happens inside the once callback, under a scope that holds the user's id, so
  // the keys of two users do not meet.
  signedIn.post('/file-drops', { form: true, body: drop }, ({ body, user }) =>
    idempotent.once(`${user.id} file drop`, body.idempotency_key, body.files, async () => {
      const batch = {
        batch_id: newId(),
        user_id: user.id,
        files: await ingest(body, user),
        reads: 0,
      }
      data.fileDrops.push(batch)
      return { batch_id: batch.batch_id, status: 'processing', files: [] }
    }),
  )
  signedIn.get('/file-drops/:batchId', {}, ({ param, user }) => {
    const batch = data.fileDrops.find(
      ({ batch_id, user_id }) => batch_id === param('batchId') && user_id === user.id,
    )
    if (!batch) throw notFound('No such batch')
    batch.reads += 1
    const { batch_id, files, reads } = batch
    // For 5 files, the first look shows floor(5 × 0 / 2) = 0 as read, the second floor(5 × 1 / 2)
    // = 2, and the third the whole result.
    if (reads >= LOOKS) return { batch_id, status: outcomeOf(files), files }
    // Every look finds some more of the files read.
    const done = Math.floor((files.length * (reads - 1)) / (LOOKS - 1))
    // A waiting file shows neither path nor error, as these would give its outcome away early.
    const waiting = ({ filename, id }: DroppedFile) => ({ id, filename, status: 'processing' })
    const seen = files.map((file, index) => (index < done ? file : waiting(file)))
    return { batch_id, status: 'processing', files: seen }
  })
}

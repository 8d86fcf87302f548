/*
 * Shows the input of a run as a folder with at most one file, and reads that file page by page.
 * The tree route gives the path; the content route accepts only that exact path and is asked again
 * with `next_offset` until `has_more` is false. Both judge expiry by the world's clock.
 */
import { z } from 'zod'
import { pageOfFile } from '../../data/workflowRuns/input.ts'
import { inputExpiry, type WorkflowRun } from '../../data/workflowRuns/run.ts'
import { ApiError, notFound } from '../../http/errors.ts'
import type { Routes } from '../../http/routes.ts'
import { positiveNumber, wholeNumber } from '../../http/schemas.ts'
import type { World } from '../../world.ts'
import { findRun } from './runs.ts'

const protocol = z.literal('3')
const FOLDER = '/tmp'

/** What a webhook has brought, as one file that is kept for a while. */
export function workflowInputRoutes({ signedIn }: Routes, world: World) {
  const open = findRun(world)

  function hasExpired(run: WorkflowRun) {
    const expiry = inputExpiry(run)
    // A null expiry means that the input never expires. At the very instant of expiry it already
    // counts as gone.
    return expiry !== null && Date.parse(expiry) <= world.clock.now()
  }

  signedIn.get(
    '/workflow-runs/:id/input-tree',
    { query: z.strictObject({ protocol }) },
    ({ param, user }) => {
      const run = open(param('id'), user)
      if (!run.input) return { root: null }
      const { file, name } = run.input
      const child = {
        path: `${FOLDER}/${name}`,
        name,
        byte_size: file.length,
        expires_at: inputExpiry(run),
        available: !hasExpired(run),
      }
      return { root: { path: FOLDER, name: 'Temporary', read_only: true, children: [child] } }
    },
  )

  const pageQuery = z.strictObject({
    protocol,
    path: z.string(),
    offset: wholeNumber,
    limit: positiveNumber.refine((limit) => limit <= 32_768, 'Expected at most 32768'),
  })
  signedIn.get(
    '/workflow-runs/:id/input-content',
    { query: pageQuery },
    ({ param, query: { limit, offset, path }, user }) => {
      const run = open(param('id'), user)
      // Without an input the path would be compared with '/tmp/undefined', so the second test is
      // needed to refuse that one as well.
      if (path !== `${FOLDER}/${run.input?.name}` || !run.input) throw notFound('No such file')
      if (hasExpired(run)) throw new ApiError(410, 'The input has expired')
      const { file } = run.input
      const page = pageOfFile(file, offset, limit)
      // Moves on by the bytes really returned, not by `limit`: 36 bytes from offset 64 of 100 give
      // 100 and end the reading.
      const next_offset = offset + page.length
      const place = { offset, next_offset, total_bytes: file.length }
      return { path, content: page.toString(), ...place, has_more: next_offset < file.length }
    },
  )
}

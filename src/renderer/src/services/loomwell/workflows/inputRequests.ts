import {
  type Checked,
  flag,
  having,
  isTime,
  listOf,
  nullable,
  oneOf,
  text,
  where,
  wholeNumber,
} from '@shared/json/checks'
import { encodeSegment, formQuery } from '@shared/loomwellProtocol'
import { admit } from '../invalidAnswer'
import { LoomwellHttpError, type LoomwellTransport } from '../transport'

const MOST_BYTES = 4 * 1024 ** 2
/** More is not sent at once. */
const PAGE_BYTES = 32_768
const PATHS = ['/tmp/input.yaml', '/tmp/input.txt'] as const

const isFile = where(
  having({
    path: oneOf(PATHS),
    name: text,
    byte_size: wholeNumber(1, MOST_BYTES),
    /** Null while the run may still need it. */
    expires_at: nullable(isTime),
    /** The deployment has all of it. */
    available: flag,
  }),
  ({ name, path }) => path === `/tmp/${name}`,
)
/** The whole of what a webhook has brought, which is kept for a while. */
export type WorkflowInputFile = Checked<typeof isFile>

const isFolder = where(
  having({
    path: oneOf(['/tmp']),
    name: oneOf(['Temporary']),
    read_only: oneOf([true]),
    children: listOf(isFile),
  }),
  ({ children }) => children.length === 1,
)
const hasRoot = having({ root: nullable(isFolder) })

const offset = wholeNumber(0, MOST_BYTES)
const isPage = having({
  path: oneOf(PATHS),
  content: text,
  offset,
  next_offset: offset,
  total_bytes: wholeNumber(1, MOST_BYTES),
  has_more: flag,
})
type InputPage = Checked<typeof isPage>

/** Offsets count bytes, and no page cuts a character. */
function follows(page: InputPage, { path, byte_size }: WorkflowInputFile, from: number): boolean {
  const { content, has_more, next_offset, total_bytes } = page
  const length = new TextEncoder().encode(content).length
  return (
    page.path === path &&
    page.offset === from &&
    total_bytes === byte_size &&
    !/\p{Surrogate}/u.test(content) &&
    next_offset === from + length &&
    length > 0 &&
    length <= PAGE_BYTES &&
    has_more === next_offset < byte_size
  )
}

/** Whether the deployment has let the file go, as it does after a while. */
export const isInputExpired = (failure: unknown): boolean =>
  failure instanceof LoomwellHttpError && failure.httpStatus === 410

/** What started a run of a webhook. Only deployments with the newer protocol keep it. */
export const inputRequests = ({
  fetchLoomwellJson,
}: Pick<LoomwellTransport, 'fetchLoomwellJson'>) => ({
  /** Null for a run without a file. */
  async inputFile(runId: string, signal?: AbortSignal): Promise<WorkflowInputFile | null> {
    const path = `/workflow-runs/${encodeSegment(runId)}/input-tree?protocol=3`
    const { root } = admit(await fetchLoomwellJson(path, { signal }), hasRoot)
    return root?.children[0] ?? null
  },

  /** The next part of its text. Refuses what does not join the part before. */
  async inputPage(
    runId: string,
    file: WorkflowInputFile,
    from: number,
    signal?: AbortSignal,
  ): Promise<InputPage> {
    const place = { path: file.path, offset: from, limit: PAGE_BYTES }
    const query = formQuery({ protocol: 3, ...place })
    const path = `/workflow-runs/${encodeSegment(runId)}/input-content${query}`
    const page = where(isPage, (given) => follows(given, file, from))
    return admit(await fetchLoomwellJson(path, { signal }), page)
  },
})

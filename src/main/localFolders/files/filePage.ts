import type { FileHandle } from 'node:fs/promises'
import { LocalFileError } from './errors'
import { decodeUtf8 } from './text'

const CHUNK = 8192
const MAX_SCANNED = 16 * 1024 ** 2
const MAX_PAGE_BYTES = 8000
const LINE_FEED = 10

export interface PageRange {
  /** The first line, counted from 1. */
  offset: number
  /** How many lines at most. */
  limit: number
}

export interface PageText {
  content: string
  returned: number
  has_more: boolean
}

/** Reads some lines of a file of any size, looking at no more than its first 16 MiB. */
export async function readLines(
  file: FileHandle,
  range: PageRange,
  signal?: AbortSignal,
): Promise<PageText> {
  const page = createPage(range)
  const buffer = Buffer.allocUnsafe(CHUNK)
  let scanned = 0
  while (scanned < MAX_SCANNED && !page.isFull()) {
    // A page that was cut short would look complete.
    if (signal?.aborted) throw new LocalFileError('operation_failed')
    const { bytesRead } = await file.read(
      buffer,
      0,
      Math.min(CHUNK, MAX_SCANNED - scanned),
      scanned,
    )
    if (bytesRead === 0) break
    scanned += bytesRead
    page.add(buffer.subarray(0, bytesRead))
  }
  if (!page.isFull() && scanned === MAX_SCANNED && (await file.stat()).size > MAX_SCANNED) {
    throw new LocalFileError('read_scan_limit_use_bounded_shell')
  }
  return page.end()
}

function createPage({ limit, offset }: PageRange) {
  const lines: Buffer[] = []
  let bytes = 0
  let line = 1
  /** The beginning of a line that goes on in the next chunk. */
  let begun: Buffer[] = []
  let isFull = false

  function complete() {
    const text = Buffer.concat(begun)
    lines.push(text)
    bytes += text.length
    begun = []
  }

  /** Takes a line, or as much of it as the chunk holds. */
  function addPart(part: Buffer) {
    if (line >= offset) {
      const gathered = begun.reduce((sum, { length }) => sum + length, bytes)
      isFull = lines.length === limit || gathered + part.length > MAX_PAGE_BYTES
      if (isFull && lines.length === 0) throw new LocalFileError('line_too_large_use_bounded_shell')
      if (isFull) return
      begun.push(Buffer.from(part))
    }
    if (part.at(-1) !== LINE_FEED) return
    if (line >= offset) complete()
    line += 1
  }

  return {
    isFull: () => isFull,
    add(chunk: Buffer) {
      for (let start = 0; start < chunk.length && !isFull;) {
        const feed = chunk.indexOf(LINE_FEED, start)
        const end = feed < 0 ? chunk.length : feed + 1
        addPart(chunk.subarray(start, end))
        start = end
      }
    },
    end(): PageText {
      if (!isFull && begun.length > 0) complete()
      const content = decodeUtf8(Buffer.concat(lines))
      if (content.includes('\0')) throw new LocalFileError('not_text')
      return { content, returned: lines.length, has_more: isFull }
    },
  }
}

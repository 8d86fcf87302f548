import { anySignal } from '@shared/async/anySignal'
import { withTimeLimit } from '@shared/async/timeLimit'
import { UNDRAWABLE_TYPE } from '@shared/undrawable'
import { type ImageAsset, imageAsset } from '@renderer/features/markdown'
import { createAssetClient } from '@renderer/services/loomwell/assets/assetClient'
import type { ReadContext } from '@renderer/services/loomwell/readContext'
import { readUntilAnswered } from '@renderer/services/reading/readUntilAnswered'
import type { Connection } from '@renderer/services/session/connection'
import { onePerConnection } from '@renderer/services/session/onePerConnection'

/** The document that shows an image, and under which access it is read. */
export interface ImagePlace extends ReadContext {
  documentPath: string
}

/** The images of the workspace that pages and decks show. Their frames have no right to read them. */
export interface DocumentImages {
  /**
   * Waits while the deployment is away. Null when there is no such image, or the person may not see it; the
   * signal says that nobody wants it any more.
   */
  read(image: ImageAsset, place: ImagePlace, signal?: AbortSignal): Promise<Blob | null>
}

const MEBIBYTE = 1024 ** 2
const MAX_KEPT_BYTES = 64 * MEBIBYTE
/** A few large images would leave no room for any other. */
const MAX_IMAGE_BYTES = MAX_KEPT_BYTES / 4
/** Another image may come to lie at a path; an id always names the same one. */
const PATH_AGE_MS = 30_000

/** Stands in place of a drawing that nobody could finish, on whatever ground the document has. */
const UNDRAWABLE_NOTE = {
  type: 'image/svg+xml',
  text: `<svg xmlns="http://www.w3.org/2000/svg" width="260" height="32">
    <rect width="100%" height="100%" rx="6" fill="#f6f5f2"/>
    <text x="50%" y="50%" text-anchor="middle" dominant-baseline="central"
      font-family="system-ui,sans-serif" font-size="13" fill="#5d5a53">This picture is too complex to show.</text>
  </svg>`,
}

interface SharedRead {
  file: Promise<Blob | null>
  readers: number
  life: AbortController
}

function createDocumentImages({ transport, session, events, clock }: Connection): DocumentImages {
  const assets = createAssetClient(transport)
  /** The oldest first. */
  const kept = new Map<string, { file: Blob; until: number }>()
  const reads = new Map<string, SharedRead>()
  let keptBytes = 0

  events.accessChanges.countFor(session).subscribe(() => {
    kept.clear()
    reads.clear()
    keptBytes = 0
  })

  function drop(key: string) {
    keptBytes -= kept.get(key)?.file.size ?? 0
    kept.delete(key)
  }

  function keep(key: string, file: Blob, until: number) {
    if (file.size > MAX_IMAGE_BYTES) return
    drop(key)
    kept.set(key, { file, until })
    keptBytes += file.size
    for (const oldest of kept.keys()) {
      if (keptBytes <= MAX_KEPT_BYTES) return
      drop(oldest)
    }
  }

  async function load(image: ImageAsset, place: ImagePlace, signal: AbortSignal) {
    const { documentPath: referrer, ...context } = place
    const read = () =>
      'assetId' in image
        ? assets.fetchKnowledgeAssetBlobById(image.assetId, context)
        : assets.fetchKnowledgeAssetBlob(image.path, { ...context, referrer })
    try {
      const { blob } = await readUntilAnswered(read, signal, clock)
      if (blob.type === UNDRAWABLE_TYPE) return new Blob([UNDRAWABLE_NOTE.text], UNDRAWABLE_NOTE)
      // A page can send on what it holds, so it gets no other files.
      return blob.type.startsWith('image/') ? blob : null
    } catch (failure) {
      if (!signal.aborted) console.debug('[lw-live] linked-image resolve failed', image, failure)
      return null
    }
  }

  function startReading(key: string, image: ImageAsset, place: ImagePlace): SharedRead {
    const life = new AbortController()
    const read: SharedRead = {
      readers: 0,
      life,
      file: load(image, place, anySignal(life.signal, session.signal)).then((file) => {
        if (reads.get(key) !== read) return file
        reads.delete(key)
        if (file) keep(key, file, 'path' in image ? clock.now() + PATH_AGE_MS : Infinity)
        return file
      }),
    }
    reads.set(key, read)
    return read
  }

  return {
    async read(image, place, signal) {
      const key = JSON.stringify([
        place.companyWide ?? false,
        place.citationConversationId,
        'path' in image ? [place.documentPath, image.path] : image.assetId.toLowerCase(),
      ])
      const known = kept.get(key)
      if (known && known.until > clock.now()) return known.file
      const read = reads.get(key) ?? startReading(key, image, place)
      read.readers += 1
      const leave = () => {
        read.readers -= 1
        if (read.readers > 0) return
        if (reads.get(key) === read) reads.delete(key)
        read.life.abort()
      }
      signal?.addEventListener('abort', leave)
      const file = await read.file
      signal?.removeEventListener('abort', leave)
      return file
    },
  }
}

/** One for all pages and decks of a window. */
export const documentImagesOf = onePerConnection(createDocumentImages)

/** Nobody waits longer for a page to be printed; then an image is missing on it. */
const PAPER_LIMIT_MS = 10_000

/** Reads images by their sources, for a page that is printed. */
export const readImagesForPaper =
  (connection: Connection, place: ImagePlace, imageOf = imageInPage) =>
  async (source: string): Promise<Blob | null> => {
    const image = imageOf(source, place.documentPath)
    if (!image) return null
    const read = (signal: AbortSignal) => documentImagesOf(connection).read(image, place, signal)
    return withTimeLimit(connection.clock, PAPER_LIMIT_MS, read).catch(() => null)
  }

/** The image that the source of an `img` element names. Unlike in Markdown, its percent signs stand for themselves. */
export function imageInPage(source: string, documentPath: string): ImageAsset | undefined {
  const image = imageAsset(source.trim().replaceAll('%', '%25'), documentPath)
  if (!image || 'path' in image) return image
  const assetId = image.assetId.trim()
  return assetId ? { assetId } : undefined
}

const REFERENCE = /^\s*loomwell-image:\s*([\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12})\s*$/i

/** The id in a reference that somebody has copied, or has written into a deck. */
export const referencedImage = (text: unknown): string | null =>
  typeof text === 'string' ? (REFERENCE.exec(text)?.[1] ?? null) : null

/** The image that a deck names. Its addresses are read as those of Markdown, wherever they stand. */
export function imageInDeck(source: string, documentPath: string): ImageAsset | undefined {
  const assetId = referencedImage(source)
  if (assetId) return { assetId }
  const image = imageAsset(source.trim(), documentPath)
  return image && 'path' in image ? image : undefined
}

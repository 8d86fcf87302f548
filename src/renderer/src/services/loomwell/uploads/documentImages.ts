/** The images that a document can hold: fewer kinds than a chat takes. */
const DOCUMENT_IMAGE_EXTENSION_CONTENT_TYPES = [
  ['.png', 'image/png'],
  ['.jpg', 'image/jpeg'],
  ['.jpeg', 'image/jpeg'],
  ['.gif', 'image/gif'],
  ['.webp', 'image/webp'],
] as const

const DOCUMENT_IMAGE_CONTENT_TYPES: ReadonlySet<string> = new Set(
  DOCUMENT_IMAGE_EXTENSION_CONTENT_TYPES.map(([, contentType]) => contentType),
)

function contentTypeOf(filename: string): string | undefined {
  const name = filename.trim().toLowerCase()
  return DOCUMENT_IMAGE_EXTENSION_CONTENT_TYPES.find(([suffix]) => name.endsWith(suffix))?.[1]
}

const isSupportedDocumentImage = (filename: string): boolean =>
  contentTypeOf(filename) !== undefined

export const inferDocumentImageContentType = (filename: string): string =>
  contentTypeOf(filename) ?? 'application/octet-stream'

/** Judged by its type; only a file without one is judged by its name. */
export const isDroppableDocumentImage = ({ type, name }: Pick<File, 'type' | 'name'>): boolean =>
  type ? DOCUMENT_IMAGE_CONTENT_TYPES.has(type) : isSupportedDocumentImage(name)

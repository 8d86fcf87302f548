import type { ReaderEntityHint } from '@shared/knowledge/entityKind'
import { lastSegment } from '@shared/text/pathSegments'
import { type PreviewNode, readerContentOf, showAsset } from '@renderer/features/documents'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { DocumentAccessCheck } from '@renderer/services/loomwell/workspaceEvents'
import type { Connection } from '@renderer/services/session/connection'

export interface ReadFileOptions {
  hint?: ReaderEntityHint
  /** Reads on the right to search the whole company. */
  companyWide?: boolean
  /** Where else it may be. */
  otherPaths?: readonly string[]
  /** By which a document is found that has been moved since. */
  documentId?: string
}

/** A document or file that the page has read. */
export interface OpenFile {
  readonly node: Exclude<PreviewNode, { kind: 'folder' }>
  readonly companyWide: boolean
  /** "company_wide" when only the search of the whole company shows it. */
  readonly accessSource?: string
  readonly contentType?: string
  /** After a change of the person's access, whether the file is still theirs to see. */
  readonly access: DocumentAccessCheck['status']
  /** Up to which change of access that is known. */
  readonly accessChange: number
}

export const pathOf = ({ node }: Pick<OpenFile, 'node'>): string =>
  node.kind === 'document' ? node.document.path : node.asset.path

export function withPath(file: OpenFile, path: string): OpenFile {
  const { node } = file
  if (node.kind === 'document') {
    return { ...file, node: { ...node, document: { ...node.document, path } } }
  }
  const title = lastSegment(path) ?? path
  return { ...file, node: { ...node, asset: { ...node.asset, path, title } } }
}

export const documentFile = (document: LoomwellDocument, companyWide: boolean): OpenFile => ({
  node: { kind: 'document', document },
  companyWide,
  accessSource: document.accessSource ?? undefined,
  access: 'allowed',
  accessChange: 0,
})

/** Reads files for the page. */
export function openFilesOf(connection: Pick<Connection, 'transport'>) {
  const content = readerContentOf(connection)

  async function readAsset(
    path: string,
    kind: 'image' | 'pdf' | 'other',
    { companyWide = false, hint = {} }: ReadFileOptions,
    signal: AbortSignal,
  ): Promise<OpenFile> {
    const bytes = await content.readAsset(path, { companyWide })
    // Nobody would release the bytes of a file that is not shown.
    signal.throwIfAborted()
    const contentType = bytes.contentType || hint.contentType || ''
    const shown = showAsset(kind, path, { ...bytes, contentType })
    return {
      node: { kind, asset: { path, title: lastSegment(path) ?? path, ...shown } },
      companyWide,
      accessSource: bytes.accessSource ?? hint.accessSource,
      contentType,
      access: 'allowed',
      accessChange: 0,
    }
  }

  async function readAgain(file: OpenFile, signal: AbortSignal): Promise<OpenFile> {
    const { node, companyWide, contentType } = file
    if (node.kind !== 'document') {
      return readAsset(pathOf(file), node.kind, { companyWide, hint: { contentType } }, signal)
    }
    const document = await content.readAgain(node.document, { companyWide })
    return { ...documentFile(document, companyWide), accessChange: file.accessChange }
  }

  return {
    provenDocument: content.provenDocument,

    async read(path: string, options: ReadFileOptions, signal: AbortSignal): Promise<OpenFile> {
      const { hint, companyWide = false, otherPaths = [], documentId } = options
      const kind = await content.kindOf(path, hint)
      signal.throwIfAborted()
      if (kind === 'image' || kind === 'pdf' || kind === 'other') {
        return readAsset(path, kind, options, signal)
      }
      const document = documentId
        ? await content.readAgain({ id: documentId, path }, { companyWide })
        : (await content.readDocument([path, ...otherPaths], { companyWide })).document
      return documentFile(document, companyWide)
    },

    /** The same file as it is now, wherever it lies. */
    readAgain,
  }
}

/*
 * Turns a document into a file with a name, a type and contents, and saves it. The kind of
 * document decides all three: YAML keeps its own name, while HTML and Markdown get a cleaned title
 * with a fresh ending. Saving goes through a command of the transport, with a download in the page
 * as its alternative, and a failure is told to the user instead of being thrown.
 */
import { lastSegment } from '@shared/text/pathSegments'
import { copyableDocumentText } from '@renderer/features/markdown'
import { downloadInPage } from '@renderer/services/loomwell/assets/pageDownload'
import { tellNotSaved } from '@renderer/services/loomwell/assets/tellNotSaved'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import type { LoomwellTransport } from '@renderer/services/loomwell/transport'
import { isHtmlDocument, isYamlDocument } from '../documentKinds'

const MAX_LENGTH = 120

/**
 * `Array.from` splits by code points, so the cut at 120 never halves a surrogate pair such as an
 * emoji.
 */
const sanitizeFilename = (name: string) =>
  Array.from(
    name
      .trim()
      .replace(/[\\/:*?"<>|]+/g, '-')
      .replace(/\s+/g, ' '),
  )
    .slice(0, MAX_LENGTH)
    .join('')

/** The ending of a file; "Release 1.5" and "Dr. Smith" have none. */
const EXTENSION = /\.(?!\d+$)[^.\s]+$/

function filename({ title, path }: DocumentText, extension: string, fallbackTitle?: string) {
  // With `||` an empty title also falls through to the last segment of the path.
  const base = fallbackTitle || title || lastSegment(path) || 'document'
  // The old ending goes first, so `Notes.md` does not become `Notes.md.md`. The second `document`
  // catches a name that was nothing but an ending.
  return `${sanitizeFilename(base.trim().replace(EXTENSION, '')) || 'document'}.${extension}`
}

type DocumentText = Pick<LoomwellDocument, 'path' | 'content'> & Partial<LoomwellDocument>

/** A document as a file that other programs read. */
export function documentFile(document: DocumentText, fallbackTitle?: string) {
  const { content: contents, path, displayName } = document
  if (isYamlDocument(document)) {
    const name = displayName || lastSegment(path) || path
    return { extension: 'yaml', type: 'application/yaml', filename: name, contents }
  }
  const [extension, type] = isHtmlDocument(document)
    ? ['html', 'text/html']
    : ['md', 'text/markdown']
  return {
    extension,
    type,
    filename: filename(document, extension, fallbackTitle),
    contents: extension === 'md' ? copyableDocumentText(contents) : contents,
  }
}

/** In the program people choose where; they may also choose not to. */
export async function downloadDocumentFile(
  { runCommandOr }: Pick<LoomwellTransport, 'runCommandOr'>,
  document: DocumentText,
  fallbackTitle?: string,
) {
  // `type` serves only the Blob below and stays out of the request.
  const { type, ...request } = documentFile(document, fallbackTitle)
  try {
    await runCommandOr('loomwell_save_text_file', { request }, async () =>
      downloadInPage(new Blob([request.contents], { type }), request.filename),
    )
  } catch (failure) {
    // `useSourceDownload` drops the promise, so a failure has to be told here.
    tellNotSaved(failure)
  }
}

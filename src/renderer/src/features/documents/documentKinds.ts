import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import { isWorkflowFile } from '@renderer/services/loomwell/workflows/workflowFile'
import { hasDeckFrontMatter } from './deck/deckFormat'

type NamedDocument = Pick<LoomwellDocument, 'path' | 'title' | 'contentType' | 'content'>

export const isYamlDocument = (document: Pick<NamedDocument, 'path' | 'contentType'>): boolean =>
  document.contentType === 'yaml' || isWorkflowFile(document)

export const looksLikeHtmlContent = (content: string): boolean =>
  /^\s*<(?:!doctype\s+html|html[\s>])/i.test(content)

/** A page is known by its name, or by how it begins. */
export const isHtmlDocument = (document: NamedDocument): boolean =>
  !isYamlDocument(document) &&
  (/\.html?(?:\s|$)/i.test(`${document.path} ${document.title ?? ''}`) ||
    looksLikeHtmlContent(document.content))

export const isSlideDocument = (document: NamedDocument): boolean =>
  !isYamlDocument(document) && !isHtmlDocument(document) && hasDeckFrontMatter(document.content)

export type DocumentViewer = 'yaml' | 'html' | 'slides' | 'markdown'

const TOOLS_LABELS: Record<DocumentViewer, string> = {
  html: 'HTML document controls',
  slides: 'Slide deck controls',
  markdown: 'Markdown document controls',
  yaml: 'Markdown document controls',
}

/** Names the place in the head where the viewer of a document puts its tools. */
export const viewerToolsLabel = (document: NamedDocument): string =>
  TOOLS_LABELS[documentViewer(document)]

/** Whether people write where it is shown; what only the search of the whole company shows is there to read. */
export const hasEditor = (document: NamedDocument & Pick<LoomwellDocument, 'accessSource'>) =>
  documentViewer(document) !== 'yaml' && document.accessSource !== 'company_wide'

/** Whether its viewer says itself that somebody may only read it. */
export const saysReadOnly = (document: NamedDocument & Pick<LoomwellDocument, 'accessSource'>) =>
  ['html', 'slides'].includes(documentViewer(document)) || hasEditor(document)

/** How a document is shown. Its name comes first, so that a workflow that holds a page stays a workflow. */
export function documentViewer(document: NamedDocument): DocumentViewer {
  if (isYamlDocument(document)) return 'yaml'
  if (isHtmlDocument(document)) return 'html'
  return isSlideDocument(document) ? 'slides' : 'markdown'
}

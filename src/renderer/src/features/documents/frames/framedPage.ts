import { FRAMED_DOCUMENT_POLICY } from '@shared/framedDocumentPolicy'
import type { LoomwellDocument } from '@renderer/services/loomwell/knowledge/documentClient'
import focusScript from './focusScript.js?raw'
import pageScript from './pageScript.js?raw'

/** Without the right to the program's own origin, a page's scripts reach nothing of it. */
export const STORED_PAGE_SANDBOX =
  'allow-forms allow-popups allow-popups-to-escape-sandbox allow-scripts'

/** How a screen reader names the frame of a document. */
export const frameTitle = ({ title, path }: Pick<LoomwellDocument, 'title' | 'path'>): string =>
  title || path

/**
 * A stored page as a frame shows it. Policy and scripts stand before everything that its author wrote: a
 * place that is looked for in the text could be feigned by a comment.
 */
export const framedPage = (html: string, script = ''): string =>
  `<!doctype html>${FRAMED_DOCUMENT_POLICY}<script>${pageScript}${focusScript}${script}\ndocument.head.replaceChildren()</script>${html}`

import { DOCUMENT_SOURCES } from '@shared/framedDocumentPolicy'
import { DOCUMENTS, LETTERS, PDFS } from '@shared/framedPages'
import { LETTER_SOURCES } from '@shared/letterPage'

/**
 * What the program's pages may load. Only their own files hold scripts: text that became markup by mistake
 * runs none. Recordings come from a server on this machine.
 */
export const CONTENT_SECURITY_POLICY = Object.entries({
  'default-src': "'self'",
  'script-src': "'self'",
  'style-src': "'self' 'unsafe-inline'",
  'img-src': '* data: blob:',
  'connect-src': "'self' http: https: ws: wss: blob:",
  'worker-src': "'self' blob:",
  'media-src': "'self' blob: http://127.0.0.1:*",
  'frame-src': `blob: ${DOCUMENTS} ${LETTERS} ${PDFS}`,
  'base-uri': "'self'",
  'form-action': "'self'",
})
  .map(([directive, sources]) => `${directive} ${sources}`)
  .join('; ')

/**
 * What documents, agents and e-mails bring may do, by the address that it comes from and however it is
 * framed: none of it both runs scripts and belongs to the program. Nor may a form fill the program with what it sends.
 */
export const FRAMED_PAGES = {
  [DOCUMENTS]: `sandbox allow-forms allow-modals allow-popups allow-popups-to-escape-sandbox allow-scripts; ${DOCUMENT_SOURCES}; form-action https:`,
  [LETTERS]: `sandbox allow-scripts; ${LETTER_SOURCES}`,
}

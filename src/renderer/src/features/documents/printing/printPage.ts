import { FRAMED_DOCUMENT_POLICY } from '@shared/framedDocumentPolicy'
import printStyles from './printPage.css?raw'

const ESCAPES: Record<string, string> = {
  '&': '&amp;',
  '<': '&lt;',
  '>': '&gt;',
  '"': '&quot;',
  "'": '&#39;',
}
const escapeHtml = (text: string) =>
  text.replace(/[&<>"']/g, (character) => ESCAPES[character] ?? '')

export const printableTitle = (title: string): string => title.trim() || 'Document'

/** A page of its own, ready for the printer. */
export const buildPrintDocument = (markup: string, title: string): string => `<!doctype html>
<html>
<head>
${FRAMED_DOCUMENT_POLICY}
<meta charset="utf-8">
<meta name="viewport" content="width=device-width, initial-scale=1">
<title>${escapeHtml(printableTitle(title))}</title>
</head>
<body>
<main class="loomwell-print-page">${markup}</main>
<style>${printStyles}</style>
</body>
</html>`

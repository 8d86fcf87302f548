import { FRAMED_DOCUMENT_POLICY } from '@shared/framedDocumentPolicy'
import { FramedDocument } from '@renderer/kit/framedDocument/FramedDocument'

/** An HTML document as it is stored. Nothing that happens in it is kept. */
export const StoredPage = ({ html, title }: { html: string; title: string }) => (
  <FramedDocument
    className="stored-page"
    title={title}
    sandbox={STORED_PAGE_SANDBOX}
    html={framedPage(html)}
  />
)

/** Without the right to the program's own origin, a page's scripts reach nothing of it. */
const STORED_PAGE_SANDBOX = 'allow-forms allow-popups allow-popups-to-escape-sandbox allow-scripts'

/** Such a frame has no storage, and merely asking for it fails. This one lasts as long as the frame. */
const STORAGE_SHIM = `<script>(() => {
  const create = () => {
    const items = new Map()
    return {
      get length() { return items.size },
      key: (index) => [...items.keys()][index] ?? null,
      getItem: (key) => items.get(String(key)) ?? null,
      setItem: (key, value) => void items.set(String(key), String(value)),
      removeItem: (key) => void items.delete(String(key)),
      clear: () => items.clear(),
    }
  }
  for (const name of ['localStorage', 'sessionStorage'])
    Object.defineProperty(window, name, { value: create(), configurable: true })
})()</script>`

/** A link that led the frame away would leave people without the document. */
const LINK_GUARD = `<script>addEventListener('click', (event) => {
  const link = event.target.closest?.('a[href]')
  const address = link?.getAttribute('href').trim() ?? '#'
  if (/^https?:/i.test(address)) link.target = '_blank'
  else if (!address.startsWith('#')) event.preventDefault()
}, true)</script>`

/**
 * A stored page as a frame shows it. Policy and scripts stand before everything that its author wrote: a
 * place that is looked for in the text could be feigned by a comment.
 */
const framedPage = (html: string): string =>
  `<!doctype html>${FRAMED_DOCUMENT_POLICY}${STORAGE_SHIM}${LINK_GUARD}${html}`
